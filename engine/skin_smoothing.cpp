/*
 * Softens skin, or strengthens its detail, by comparing blurred copies of the brightness. Both
 * kernels build their coarse fields from the untouched picture first, then walk over the marked
 * runs, expand the fields to single pixels and let a row function write the change. No run
 * therefore depends on what another has written. Smoothing also weighs in how skin-like the colour
 * is, how far edges are and where facial features lie.
 */
#include "engine/face_masks.h"
#include "engine/rows/pixel_rows.h"
#include "engine/skin_kernels.h"
#include "engine/skin_runs.h"

namespace {

// Stands in for the skin mask: 255 inside the ellipse around the nearest face, fading to 0.
BytePlane near_faces(const FaceList &faces, int width, int height) {
    BytePlane mask(width, height);
    each_row(height, [&](int y) {
        for (int x = 0; x < width; ++x) {
            float nearest = 0;
            for (const FaceRecord &face : faces) {
                // The ellipse has half axes of 1.15 face widths and 1.4 face heights.
                const float nx = (x + 0.5f - face.centre_x) / (1.15f * face.face_w);
                const float ny = (y + 0.5f - face.centre_y) / (1.4f * face.face_h);
                const float squared = nx * nx + ny * ny;
                // The fade runs from 0.7 to 2 radii. At a squared distance of 4 it has reached 0,
                // so the test saves the root without changing the result.
                if (squared < 4) nearest = std::max(nearest, 1 - smoothstep((std::sqrt(squared) - 0.7f) / 1.3f));
            }
            mask.row(y)[x] = to_byte(255 * nearest);
        }
    });
    return mask;
}

// Skin in general, whatever face it belongs to.
Field skin_likelihood(const ColourFields &colour) {
    Field field(colour.red.width, colour.red.height);
    each_row(field, [&](int y) {
        pixel_rows().skin_likelihood(colour.blue.row(y), colour.green.row(y), colour.red.row(y), field.row(y),
                                     field.width);
    });
    return field;
}

} // namespace

void smooth_skin(ImageBuffer &image, const FaceList &faces, const BytePlane &skin, const SmoothingControls &controls) {
    if (controls.strength < 0.01f || image.empty() || faces.empty()) return;
    const float strength = std::min(controls.strength, 1.f), scale = size_scale(image.width, image.height);
    const int fine_radius = scaled_radius(3, 0.7f * scale);
    const BytePlane luma = luma_plane(image);
    const BytePlane fine = box_blur(luma, fine_radius, 2);
    const ColourFields colour = shrink(image);
    // At this point `open` still holds edge strength; the loop below turns it into openness in
    // place.
    Field coarse = colour.luma(), likelihood = skin_likelihood(colour), open = gradient(luma);
    blur(coarse, scaled_radius(fine_radius + 4, (6 * controls.radius_scale + 10) * scale), 3);
    blur(likelihood, scaled_radius(12, 7 * scale), 1);
    blur(open, scaled_radius(7, 3.5f * scale), 1);

    // Neither edges nor the features of a face are softened.
    const Field features = feature_field(faces, image.width, image.height, scaled_radius(8, 4 * scale));
    // Keeping more edges lowers the start from 16 to 6. With edge_keep at 1, an edge strength of
    // 28 then stops the smoothing altogether.
    const float edge_start = 16 - 10 * clamp01(controls.edge_keep), texture_keep = clamp01(controls.texture_keep);
    each_row(open, [&](int y) {
        for (int x = 0; x < open.width; ++x)
            open.row(y)[x] = (1 - smoothstep((open.row(y)[x] - edge_start) / 22)) * (1 - features.row(y)[x]);
    });

    const BytePlane ellipses = skin.empty() ? near_faces(faces, image.width, image.height) : BytePlane();
    // Both branches are lvalues of the same type, so the reference binds to the mask without
    // copying it.
    const BytePlane &mask = skin.empty() ? ellipses : skin;
    each_skin_run(mask, [&](int x, int y, int n) {
        FieldRun coarse_run, likelihood_run, open_run;
        expand(coarse, x, y, n, coarse_run);
        expand(likelihood, x, y, n, likelihood_run);
        expand(open, x, y, n, open_run);
        // Without a skin mask the least weight is 0, so colour alone decides inside the ellipses.
        // Keeping texture moves the effect from detail to mid tones: at full strength, detail goes
        // from 0.38 to 0 and mid from 0.06 to 0.18.
        pixel_rows().smooth(image.row(y) + size_t(x) * 4, mask.row(y) + x,
                            {.luma = luma.row(y) + x,
                             .fine = fine.row(y) + x,
                             .coarse = coarse_run,
                             .likelihood = likelihood_run,
                             .open = open_run,
                             .least_weight = skin.empty() ? 0 : 0.8f,
                             .mid_softened = (0.06f + 0.12f * texture_keep) * strength,
                             .detail_softened = 0.38f * strength * (1 - texture_keep)},
                            n);
    });
}

void enhance_skin_detail(ImageBuffer &image, const BytePlane &skin, int radius, float amount) {
    if (image.empty() || amount < 0.01f || skin.empty()) return;
    const float strength = std::min(amount, 1.f);
    const int medium_radius = std::max(radius, 2);
    // Both start from the same shrunken luma and are blurred to different widths, so that their
    // difference isolates one band.
    Field small = shrink(image).luma(), medium = small;
    blur(small, std::max(3, medium_radius / 2), 2);
    blur(medium, medium_radius, 2);
    Field large = medium;
    blur(large, scaled_radius(medium_radius + 2, 2.2f * medium_radius), 3, Origin::soft);
    // Reuses the storage of `small`. That works because each cell is read before it is overwritten
    // and no neighbour is needed.
    Field &detail = small;
    each_row(detail, [&](int y) {
        for (int x = 0; x < detail.width; ++x) {
            const float m = medium.row(y)[x];
            // The limits are uneven: dark detail such as pores may deepen by up to 18, while light
            // detail gains at most 6 and does not add shine.
            const float fine = std::clamp(small.row(y)[x] - m, -18.f, 6.f);
            const float mid = std::clamp(m - large.row(y)[x], -18.f, 6.f);
            detail.row(y)[x] = (0.65f * fine + 0.35f * mid) * strength;
        }
    });
    each_skin_run(skin, [&](int x, int y, int n) {
        FieldRun run;
        expand(detail, x, y, n, run);
        pixel_rows().add_detail(image.row(y) + size_t(x) * 4, skin.row(y) + x, run, n);
    });
}
