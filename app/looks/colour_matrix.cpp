/*
 * Scales, chains and fits colour matrices. Rows are stored one after the other, five numbers each,
 * so an entry is found at 5 * row + column. fitMatrix() gathers weighted sums for each colour
 * channel and lets solve() turn them into that channel's row.
 */
#include "looks/colour_matrix.h"

namespace {

// Four coefficients by the normal equations and elimination. A system without one answer leaves the rest at 0.
std::array<double, 4> solve(std::array<std::array<double, 5>, 4> system) {
    for (size_t column = 0; column < 4; ++column) {
        size_t pivot = column;
        for (size_t row = column; row < 4; ++row)
            if (std::abs(system[row][column]) > std::abs(system[pivot][column])) pivot = row;
        // The largest lead goes on top, which keeps rounding errors small in the division below.
        std::swap(system[column], system[pivot]);
        const double lead = system[column][column];
        if (std::abs(lead) < 1e-9) continue;
        for (double &value : system[column])
            value /= lead;
        // Clears the column above and below the pivot, so the answers end up in the last column
        // without substituting back.
        for (size_t row = 0; row < 4; ++row) {
            const double factor = system[row][column];
            for (size_t i = 0; row != column && i < 5; ++i)
                system[row][i] -= factor * system[column][i];
        }
    }
    return {system[0][4], system[1][4], system[2][4], system[3][4]};
}

} // namespace

ColorMatrix scaleMatrix(const ColorMatrix &matrix, double strength) {
    if (strength == 1) return matrix;
    ColorMatrix scaled;
    for (size_t i = 0; i < scaled.size(); ++i)
        scaled[i] = identityMatrix[i] + (matrix[i] - identityMatrix[i]) * strength;
    return scaled;
}

ColorMatrix composeMatrices(const std::vector<ColorMatrix> &matrices) {
    ColorMatrix result = identityMatrix;
    for (const ColorMatrix &next : matrices) {
        // A copy, because each new entry needs the old row whole.
        const ColorMatrix before = result;
        for (size_t row = 0; row < 4; ++row) {
            for (size_t column = 0; column < 5; ++column) {
                // The outer offset stays, and the inner one passes through the outer mix: with red
                // halved plus 10 after an inner offset of 20, the sum is 0.5 * 20 + 10 = 20.
                double sum = column == 4 ? before[5 * row + 4] : 0;
                for (size_t i = 0; i < 4; ++i)
                    sum += before[5 * row + i] * next[5 * i + column];
                result[5 * row + column] = sum;
            }
        }
    }
    return result;
}

// Weighted least squares, one channel at a time; alpha keeps its identity row. Without samples the
// colour rows become 0.
ColorMatrix fitMatrix(const std::vector<ColorSample> &samples) {
    ColorMatrix matrix = identityMatrix;
    for (size_t channel = 0; channel < 3; ++channel) {
        std::array<std::array<double, 5>, 4> system{};
        for (const ColorSample &sample : samples) {
            const double from[] = {sample.from[0], sample.from[1], sample.from[2], 1, sample.to[channel]};
            for (size_t row = 0; row < 4; ++row)
                for (size_t column = 0; column < 5; ++column)
                    system[row][column] += sample.weight * from[row] * from[column];
        }
        const std::array<double, 4> mix = solve(system);
        for (size_t i = 0; i < 3; ++i)
            matrix[5 * channel + i] = mix[i];
        // Samples run from 0 to 1 but offsets to 255: 0.1 becomes 25.5.
        matrix[5 * channel + 4] = 255 * mix[3];
    }
    return matrix;
}
