/*
 * Turns the control settings into strengths for the pixel kernels and runs these on the image in
 * place, so each step sees what the earlier ones left. One skin mask and one face list, both made
 * before the pass changes a pixel, serve the skin and colour steps. The reshaping, which moves
 * pixels, therefore comes after them, and only the look for the whole picture follows.
 */
#include "engine/beauty_pass.h"

#include "engine/face_masks.h"
#include "engine/face_reshape.h"
#include "engine/kernel_maths.h"
#include "engine/skin_kernels.h"

#include <algorithm>
#include <cmath>

namespace {

// A signed control is neutral at 0.5; some kernels only know more, not less.
float signed_amount(float control) { return 2 * (control - 0.5f); }

// 0.75 gives 0.5, and 0.3 gives 0.
float excess(float control) { return std::max(signed_amount(control), 0.f); }

// Must cover each control that the pass acts on: one left out here would have no effect on its
// own. texture_keep and edge_keep may be absent, as they only shape the smoothing.
bool changes_nothing(const RunSettings &s) {
    const auto neutral = [](float control) { return std::abs(control - 0.5f) <= 0.001f; };
    const auto off = [](float strength) { return strength <= 0.001f; };
    return !(s.filter_strength > 0.01f && (s.color_matrix || s.filter_preset >= 1)) &&
           std::abs(s.sharpen - 0.5f) * 2.4f <= 0.001f && neutral(s.face_slim) && neutral(s.face_narrow) &&
           neutral(s.lower_face) && neutral(s.eye_enlarge) && neutral(s.neck_slim) && neutral(s.brightness) &&
           neutral(s.contrast) && neutral(s.saturation) && neutral(s.warmth) && off(s.smoothing) && off(s.whitening) &&
           off(s.brightening) && off(s.rosiness) && off(s.tone_evening) && off(s.shine_reduction) && off(s.skin_detail);
}

// Calls kernel(mask) with the skin mask, or without one with the region of each face.
template <class Kernel>
void on_skin(const ImageBuffer &image, const FaceList &faces, const BytePlane &skin, bool cut_eyes, Kernel kernel) {
    // The mask is empty without faces, and then the loop does nothing either.
    if (!skin.empty()) return kernel(skin);
    for (const FaceRecord &face : faces)
        kernel(build_face_region_mask(face, image.width, image.height, cut_eyes));
}

void retouch_skin(ImageBuffer &image, const FaceList &faces, const BytePlane &skin, const RunSettings &s,
                  const std::optional<SkinDetails> &details) {
    const float scale = size_scale(image.width, image.height);
    // Lifts the weaker settings: 0.5 becomes about 0.55. A negative base would give NaN, hence the
    // inner limit.
    const float smoothing = std::min(std::pow(std::max(s.smoothing, 0.f), 0.85f), 1.f);
    // Details take precedence even at zero: with blemishes at 0 no spot is removed, however strong
    // the smoothing.
    const float blemishes = details ? details->blemishes : smoothing;
    const bool keep_moles = details && details->keep_moles;

    if (blemishes > 0.01f && !skin.empty()) remove_blemishes(image, skin, faces, keep_moles, blemishes, scale);
    if (smoothing > 0.02f && !faces.empty()) {
        smooth_skin(
            image, faces, skin,
            {.strength = smoothing, .texture_keep = s.texture_keep, .edge_keep = s.edge_keep, .radius_scale = 0.5f});
    }
    // Comes after the smoothing, which would take the added detail away again.
    if (s.skin_detail > 0.01f && !skin.empty())
        enhance_skin_detail(image, skin, scaled_radius(4, 6 * scale), s.skin_detail);
    if (s.tone_evening > 0.001f && !skin.empty()) even_skin_tone(image, skin, faces, s.tone_evening);
    if (details && !skin.empty()) {
        lift_face_shadows(image, skin, faces, keep_moles, details->under_eye, details->smile_lines);
    }
    if (s.shine_reduction > 0.01f) {
        on_skin(image, faces, skin, true, [&](const BytePlane &mask) { reduce_shine(image, mask, s.shine_reduction); });
    }
}

void colour_faces(ImageBuffer &image, const FaceList &faces, const BytePlane &skin, const RunSettings &s) {
    const float whitening = 0.72f * s.whitening, rosiness = 0.25f * s.rosiness;
    if (whitening > 0.01f || s.brightening > 0.01f || s.rosiness > 0.01f) {
        on_skin(image, faces, skin, false,
                [&](const BytePlane &mask) { whiten_skin(image, mask, whitening, s.brightening, rosiness); });
    }
    // Gets no mask, so it also runs when no face was found.
    if (rosiness > 0.001f) shift_tone_q(image, rosiness);
    if (faces.empty()) return;
    if (s.brightening * 0.8f > 0.01f) brighten_eyes(image, faces, s.brightening * 0.8f);
    // whitening is already scaled by 0.72, so the cap of 0.6 is reached at a setting of about
    // 0.69.
    const float teeth = std::min(1.2f * whitening, 0.6f);
    if (teeth > 0.01f) whiten_teeth(image, faces, teeth);
}

void reshape(ImageBuffer &image, const FaceList &faces, const RunSettings &s) {
    // Controls at or below 0.5 add nothing. With face_slim and face_narrow both at 1, thin is
    // 0.085 + 0.04 = 0.125.
    const ReshapeStrengths strengths{.thin = 0.085f * excess(s.face_slim) + 0.04f * excess(s.face_narrow),
                                     .eyes = 0.55f * excess(s.eye_enlarge),
                                     .neck = 0.1f * excess(s.neck_slim)};
    if (strengths.thin + strengths.eyes + strengths.neck > 0.001f) reshape_faces(image, faces, strengths);
    if (excess(s.lower_face) <= 0.001f) return;
    for (const FaceRecord &face : faces)
        warp_face_contour(image, face, excess(s.lower_face));
}

void apply_look(ImageBuffer &image, const RunSettings &s, float look_scale) {
    const ToneControls tone{signed_amount(s.brightness), signed_amount(s.contrast), signed_amount(s.saturation),
                            signed_amount(s.warmth)};
    const float strongest = std::max(
        {std::abs(tone.brightness), std::abs(tone.contrast), std::abs(tone.saturation), std::abs(tone.warmth)});
    if (strongest > 0.01f) adjust_tone(image, tone);
    if (s.filter_strength <= 0.01f) return;
    // A matrix wins over a preset. The strength only decides whether it is applied, while a preset
    // is also scaled by it.
    if (s.color_matrix) {
        apply_color_matrix(image, *s.color_matrix);
    } else if (s.filter_preset >= 1) {
        apply_preset_curves(image, s.filter_preset, s.filter_strength * look_scale);
    }
}

} // namespace

void run_beauty_pass(ImageBuffer &image, const FaceList &faces, const RunSettings &settings,
                     const std::optional<SkinDetails> &details, float look_scale) {
    if (changes_nothing(settings) && !(details && details->active())) return;
    const BytePlane skin = faces.empty() ? BytePlane() : build_skin_mask(image, faces);
    retouch_skin(image, faces, skin, settings, details);
    // A control of 0.5 gives 0, and 0 and 1 give -1.2 and 1.2. changes_nothing uses the same
    // factor.
    sharpen_detail(image, (settings.sharpen - 0.5f) * 2.4f);
    colour_faces(image, faces, skin, settings);
    reshape(image, faces, settings);
    apply_look(image, settings, look_scale);
}
