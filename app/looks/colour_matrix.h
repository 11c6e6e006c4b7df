#pragma once

#include <algorithm>
#include <array>
#include <cmath>

// Colours mixed from colours: rows red, green, blue, alpha; columns the same and an offset of 0 to 255.
using ColorMatrix = std::array<double, 20>;

inline constexpr ColorMatrix identityMatrix = {1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0};

inline bool differsFromIdentity(const ColorMatrix &matrix) {
    return !std::equal(matrix.begin(), matrix.end(), identityMatrix.begin(),
                       [](double one, double other) { return std::abs(one - other) <= 1e-6; });
}
