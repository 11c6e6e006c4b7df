/*
 * Turns the raw parameter block of a caller into RunSettings. read_params first turns down blocks
 * it cannot use, then clamps the strengths and the preset and keeps the colour matrix only if it
 * would change something. Kernels can therefore rely on the ranges given in the header.
 */
#include "engine/run_settings.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr int largest_side = 8192, last_preset = 9;

float unit(float x) { return std::clamp(x, 0.f, 1.f); }

// Views the whole block as floats, so its members have to be four bytes wide and without gaps. The
// two integers are blanked because their bits may look like no number: -1 reads as NaN.
bool has_only_numbers(const BeautyParams &params) {
    float fields[sizeof params / sizeof(float)];
    std::memcpy(fields, &params, sizeof params);
    fields[offsetof(BeautyParams, filter_preset) / sizeof(float)] = 0;
    fields[offsetof(BeautyParams, max_side) / sizeof(float)] = 0;
    return std::ranges::all_of(fields, [](float x) { return std::isfinite(x); });
}

std::optional<ColorMatrix> matrix_in_use(const BeautyParams &params) {
    ColorMatrix matrix;
    std::ranges::copy(params.color_matrix, matrix.begin());
    const bool empty = std::ranges::all_of(matrix, [](float x) { return x == 0; });
    bool changes = false;
    // Compares with the identity in rows of five columns, where every sixth entry lies on the
    // diagonal.
    for (size_t i = 0; i < matrix.size(); ++i)
        changes |= std::abs(matrix[i] - (i % 6 == 0 ? 1.f : 0.f)) > 0.0001f;
    if (empty || !changes || params.filter_strength <= 0.01f) return {};
    return matrix;
}

} // namespace

bool RunSettings::reshapes_faces() const {
    // Values below the neutral 0.5 do not count as a change of shape.
    return std::max({face_slim, face_narrow, lower_face, eye_enlarge, neck_slim}) > 0.501f;
}

std::optional<RunSettings> read_params(const BeautyParams *params) {
    // The null test has to come first. Finiteness is checked before clamping, as std::clamp would
    // let NaN through.
    if (!params || params->max_side > largest_side || !has_only_numbers(*params)) return {};
    return RunSettings{
        .smoothing = unit(params->smoothing),
        .texture_keep = unit(params->smoothing_control1),
        .edge_keep = unit(params->smoothing_control2),
        .whitening = unit(params->whitening),
        .brightening = unit(params->brightening),
        .rosiness = unit(params->rosiness),
        .tone_evening = unit(params->tone_evening),
        .shine_reduction = unit(params->shine_reduction),
        .skin_detail = unit(params->skin_detail),
        .face_slim = unit(params->face_slim),
        .face_narrow = unit(params->face_narrow),
        .lower_face = unit(params->lower_face),
        .eye_enlarge = unit(params->eye_enlarge),
        .neck_slim = unit(params->neck_slim),
        .sharpen = unit(params->sharpen),
        .brightness = unit(params->brightness),
        .contrast = unit(params->contrast),
        .saturation = unit(params->saturation),
        .warmth = unit(params->warmth),
        .filter_preset = std::clamp(params->filter_preset, 0, last_preset),
        .filter_strength = unit(params->filter_strength),
        .color_matrix = matrix_in_use(*params),
        .live_preview = params->live_preview > 0.5f,
        .max_side = params->max_side,
    };
}
