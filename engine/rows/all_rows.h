/*
 * Gathers the row loops of the three headers into one constant table, and the unnamed namespace
 * gives each source that includes it a copy of its own.
 */
#pragma once

#include "engine/rows/colour_rows.h"
#include "engine/rows/field_rows.h"
#include "engine/rows/skin_rows.h"

namespace {

// Entries must keep the order in which PixelRows declares them, and one left out would be a null
// pointer. The member's type picks the blur_row that takes a radius.
constexpr PixelRows all{
    .luma = luma,
    .blur_row = blur_row,
    .blur_step = blur_step,
    .shrink_colour = shrink_colour,
    .shrink_skin = shrink_skin,
    .shrink_bytes = shrink_bytes,
    .shrink_gradient = shrink_gradient,
    .expand = expand,
    .blur_lines = blur_lines,
    .skin_likelihood = skin_likelihood,
    .score_skin = score_skin,
    .gate_light = gate_light,
    .skin_gate = skin_gate,
    .to_lab = to_lab,
    .smooth = smooth,
    .add_detail = add_detail,
    .spot_brightness = spot_brightness,
    .largest = largest,
    .smallest = smallest,
    .spot_depth = spot_depth,
    .shrink_spots = shrink_spots,
    .mark_dark = mark_dark,
    .fill_spots = fill_spots,
    .shift_tone = shift_tone,
    .lift_shadows = lift_shadows,
    .reduce_shine = reduce_shine,
    .whiten = whiten,
    .sharpen = sharpen,
    .shift_q = shift_q,
    .adjust_tone = adjust_tone,
    .apply_matrix = apply_matrix,
    .warp = warp,
};

} // namespace
