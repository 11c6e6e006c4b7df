#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

// Colours mixed from colours: rows red, green, blue, alpha; columns the same and an offset of 0 to 255.
using ColorMatrix = std::array<double, 20>;

inline constexpr ColorMatrix identityMatrix = {1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0};

inline bool differsFromIdentity(const ColorMatrix &matrix) {
    return !std::equal(matrix.begin(), matrix.end(), identityMatrix.begin(),
                       [](double one, double other) { return std::abs(one - other) <= 1e-6; });
}

// Between the identity (0) and the matrix itself (1).
ColorMatrix scaleMatrix(const ColorMatrix &matrix, double strength);

// A colour sees the last one first.
ColorMatrix composeMatrices(const std::vector<ColorMatrix> &matrices);

// What a look makes of a colour, both from 0 to 1.
struct ColorSample {
    std::array<double, 3> from, to;
    double weight = 1;
};

// The matrix that comes closest to a look.
ColorMatrix fitMatrix(const std::vector<ColorSample> &samples);
