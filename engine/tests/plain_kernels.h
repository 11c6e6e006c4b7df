/*
 * Reference versions of the retouching kernels that work one pixel at a time and put clarity
 * before speed. A kernel first derives planes from the unchanged picture, such as light, blurred
 * light and feature masks, and then visits the pixels to turn these into a change, which masks and
 * soft thresholds fade out. The pixels are overwritten in place, so whatever is read from
 * neighbours must come from a plane or copy made beforehand. Pixels are stored as blue, green, red
 * and alpha, and alpha is left as it is.
 */
#pragma once

#include "engine/colour_kernels.h"
#include "engine/kernel_maths.h"
#include "engine/skin_kernels.h"

#include <functional>

// The kernels pixel by pixel, as simple as their formulas: what the fast ones are compared with.
namespace plain {

using Change = std::function<void(int x, int y, uint8_t *pixel)>;

// Goes row by row and hands out the pixel itself, so a change is visible to the pixels that come
// after it. Leaving the callback early skips one pixel, not the rest.
inline void each_pixel(ImageBuffer &image, const Change &change) {
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x)
            change(x, y, image.row(y) + x * 4);
}

// The same amount for all three colours keeps the distances between them, and with them the hue,
// until a level reaches the end of its range.
inline void lighten(uint8_t *pixel, float by) {
    for (int channel = 0; channel < 3; ++channel)
        pixel[channel] = to_byte(pixel[channel] + by);
}

// Keeps the fraction, unlike luma below, so the two can differ by almost a level for the same
// pixel.
inline float brightness(const uint8_t *pixel) { return 0.114f * pixel[0] + 0.587f * pixel[1] + 0.299f * pixel[2]; }

inline BytePlane luma(const ImageBuffer &image) {
    BytePlane plane(image.width, image.height);
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x) {
            const uint8_t *pixel = image.row(y) + x * 4;
            // Whole-number division drops the fraction: blue 10, green 20 and red 30 give 21850 /
            // 1000 = 21.
            plane.row(y)[x] = (299 * pixel[2] + 587 * pixel[1] + 114 * pixel[0]) / 1000;
        }
    return plane;
}

// Coordinates outside the plane give the nearest border cell, so filters need no special case at
// the edges. The plane must have at least one cell.
template <class T>
T at(const Plane<T> &plane, int x, int y) {
    return plane.row(std::clamp(y, 0, plane.height - 1))[std::clamp(x, 0, plane.width - 1)];
}

// A square average made of a pass along the rows and one along the columns. The two planes take
// turns as source and target, because averaging in place would mix in cells that are already
// blurred. Repeated passes come close to a bell-shaped blur.
inline void blur(BytePlane &plane, int radius, int passes = 1) {
    BytePlane rows = plane;
    for (int pass = 0; pass < passes; ++pass) {
        for (int y = 0; y < plane.height; ++y)
            for (int x = 0; x < plane.width; ++x) {
                int sum = 0;
                for (int i = -radius; i <= radius; ++i)
                    sum += at(plane, x + i, y);
                // Adding the radius, half the window, rounds to the nearest level: with radius 1 a
                // sum of 8 gives 9 / 3 = 3, where plain division would give 2.
                rows.row(y)[x] = (sum + radius) / (2 * radius + 1);
            }
        for (int y = 0; y < plane.height; ++y)
            for (int x = 0; x < plane.width; ++x) {
                int sum = 0;
                for (int i = -radius; i <= radius; ++i)
                    sum += at(rows, x, y + i);
                plane.row(y)[x] = (sum + radius) / (2 * radius + 1);
            }
    }
}

// Applies pick over a square window, first along the rows and then along the columns. That gives
// the same result as looking at the whole square, for picks such as the larger or the smaller of
// two values.
template <class T, class Pick>
void extremum(Plane<T> &plane, int radius, Pick pick) {
    Plane<T> rows = plane;
    for (int y = 0; y < plane.height; ++y)
        for (int x = 0; x < plane.width; ++x)
            for (int i = -radius; i <= radius; ++i)
                rows.row(y)[x] = pick(rows.row(y)[x], at(plane, x + i, y));
    // The second pass has to begin with the results of the first, since each cell is picked
    // against its own starting value.
    plane = rows;
    for (int y = 0; y < plane.height; ++y)
        for (int x = 0; x < plane.width; ++x)
            for (int i = -radius; i <= radius; ++i)
                plane.row(y)[x] = pick(plane.row(y)[x], at(rows, x, y + i));
}

// Even-odd rule: 255 inside.
inline BytePlane feature_mask(const FaceList &faces, int width, int height) {
    // Starts empty and is only ever set, so overlapping features and faces add up instead of
    // cancelling each other.
    BytePlane mask(width, height, 0);
    for (const FaceRecord &face : faces)
        for (const landmarks::Run run :
             {landmarks::brows, landmarks::left_eye, landmarks::right_eye, landmarks::nose, landmarks::lips})
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x) {
                    bool inside = false;
                    // The edge after the last point leads back to the first, which closes the
                    // outline.
                    for (int i = 0; i < run.count; ++i) {
                        const Point &a = face.points[run.first + i], &b = face.points[run.first + (i + 1) % run.count];
                        // Counts the edges to the right of the pixel. Using >= for both ends
                        // counts a corner shared by two edges once, and a level edge fails the
                        // first test, so the division never meets b.y equal to a.y.
                        if ((y >= a.y) != (y >= b.y) && x < a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y))
                            inside = !inside;
                    }
                    if (inside) mask.row(y)[x] = 255;
                }
    return mask;
}

inline BytePlane soft_feature_mask(const FaceList &faces, int width, int height, int feather) {
    const BytePlane sharp = feature_mask(faces, width, height);
    BytePlane soft = sharp;
    blur(soft, feather);
    // Blurring also weakens the feature along the inside of its border. Taking the larger value
    // keeps the feature itself at 255 and leaves the soft fall-off outside it only.
    for (size_t i = 0; i < soft.cells.size(); ++i)
        soft.cells[i] = std::max(soft.cells[i], sharp.cells[i]);
    return soft;
}

// A product of soft limits on red over green, on brightness and on the two chroma values, so one
// clear failure is enough to bring it to zero. Brightness, for example, counts fully from 60 to
// 225 and not at all below 38 or above 248.
inline float skin_likelihood(const uint8_t *pixel) {
    const float b = pixel[0], g = pixel[1], r = pixel[2], light = brightness(pixel);
    const float cr = 0.5f * r - 0.419f * g - 0.081f * b + 128, cb = -0.169f * r - 0.331f * g + 0.5f * b + 128;
    return smoothstep((r - g + 4) / 12) * smoothstep((light - 38) / 22) * (1 - smoothstep((light - 225) / 23)) *
           (1 - 0.1f * smoothstep((light - 190) / 45)) * smoothstep((cr - 126) / 12) *
           (1 - smoothstep((cr - 168) / 17)) * smoothstep((cb - 72) / 16) * (1 - smoothstep((cb - 126) / 20));
}

// Splits the light into a coarse part, a middle part between the coarse and the fine blur, and the
// detail above the fine blur, then puts them together again with the last two weakened. Only the
// light changes; the colour differences of a pixel stay.
inline void smooth_skin(ImageBuffer &image, const FaceList &faces, const BytePlane &skin,
                        const SmoothingControls &controls) {
    const int width = image.width, height = image.height;
    const float strength = controls.strength, scale = size_scale(width, height);
    const int fine_radius = scaled_radius(3, 0.7f * scale);
    const BytePlane features = soft_feature_mask(faces, width, height, scaled_radius(8, 4 * scale));
    const BytePlane light = luma(image);
    BytePlane fine = light, coarse = light, likelihood(width, height), edges(width, height);
    blur(fine, fine_radius, 2);
    blur(coarse, scaled_radius(fine_radius + 4, (6 * controls.radius_scale + 10) * scale), 3);
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        likelihood.row(y)[x] = to_byte(255 * skin_likelihood(pixel));
        // Half the difference between the two neighbours is the slope per pixel. It is taken from
        // the light plane, which does not change while the pixels are visited.
        const float dx = (at(light, x + 1, y) - at(light, x - 1, y)) / 2.f;
        const float dy = (at(light, x, y + 1) - at(light, x, y - 1)) / 2.f;
        edges.row(y)[x] = to_byte(std::hypot(dx, dy));
    });
    blur(likelihood, scaled_radius(12, 7 * scale));
    blur(edges, scaled_radius(7, 3.5f * scale));
    // Keeping more of the edges starts the fade sooner: edge_keep 0 gives 16 and edge_keep 1 gives
    // 6.
    const float edge_start = 16 - 10 * controls.edge_keep, texture_keep = controls.texture_keep;
    // At full strength with no texture kept, 62 percent of the finest detail remains; with
    // texture_keep at 1 all of it does.
    const float detail_kept = 1 - 0.38f * strength * (1 - texture_keep);
    const float mid_softened = (0.06f + 0.12f * texture_keep) * strength;
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        const float open = 1 - features.row(y)[x] / 255.f, mask = skin.row(y)[x] / 255.f;
        // Within a full mask the weight is at least 0.8 away from the features, and a high
        // likelihood raises it further. Multiplying by the mask again ensures that nothing outside
        // it changes.
        const float weight = open * std::max(0.8f * mask, likelihood.row(y)[x] / 255.f) * mask;
        // Is 1 on even skin and 0 once the edge value lies 22 above the start, so outlines are not
        // smeared.
        const float flat = 1 - smoothstep((edges.row(y)[x] - edge_start) / 22);
        const float level = light.row(y)[x], f = fine.row(y)[x], c = coarse.row(y)[x];
        // Where flat is 0 the parts add up to the old level and nothing changes. Where it is 1,
        // with strength 1 and no texture kept, coarse 100, fine 110 and level 120 give 100 + 0.94
        // * 10 + 0.62 * 10 = 115.6.
        const float target =
            c + (1 - mid_softened * flat) * (f - c) + (detail_kept + (1 - detail_kept) * (1 - flat)) * (level - f);
        lighten(pixel, weight * (target - level));
    });
}

// Strengthens the differences between three blurs of growing radius. Single-pixel noise has little
// part in this, because the finest of the three is already a blur.
inline void enhance_skin_detail(ImageBuffer &image, const BytePlane &skin, int radius, float amount) {
    BytePlane small = luma(image), medium = small;
    blur(small, std::max(3, radius / 2), 2);
    blur(medium, radius, 2);
    BytePlane large = medium;
    // Blurs the medium plane further instead of starting again from the light.
    blur(large, scaled_radius(radius + 2, 2.2f * radius), 3);
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        const int m = medium.row(y)[x];
        // Dark differences may reach 18 levels but bright ones only 6, so shadows in the skin gain
        // depth while highlights do not begin to glitter.
        const int fine = std::clamp(small.row(y)[x] - m, -18, 6), mid = std::clamp(m - large.row(y)[x], -18, 6);
        // Red more than 55 levels above green starts to count as lips, and from 70 on the pixel is
        // left alone.
        const float lips = smoothstep((pixel[2] - pixel[1] - 55) / 15.f);
        lighten(pixel, (0.65f * fine + 0.35f * mid) * skin.row(y)[x] / 255 * amount * (1 - lips));
    });
}

// Finds small spots that are darker or redder than the skin around them and lifts them by their
// depth. The weights hold it back near features, at the rim of the skin, in dark areas and where
// spots are crowded.
inline void remove_blemishes(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, float amount,
                             float scale) {
    const int width = image.width, height = image.height, radius = scaled_radius(2, 1.25f * scale);
    const BytePlane features = soft_feature_mask(faces, width, height, scaled_radius(4, 2 * scale));
    FloatPlane depth(width, height), spots(width, height);
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        // Redness lowers the value just as darkness does, so a red spot as bright as its
        // surroundings is found too. Pixels off the skin get 0, which is below any value the
        // formula can give and so cannot raise the maximum that follows.
        const float red = 0.5f * pixel[2] - 0.419f * pixel[1] - 0.081f * pixel[0] - 24;
        spots.row(y)[x] = skin.row(y)[x] > 101 ? brightness(pixel) + 40 - 0.75f * red : 0;
    });
    depth = spots;
    // The maximum followed by the minimum fills dark spots too small for the window and leaves
    // larger dark areas as they are. The other order would remove bright spots instead.
    extremum(depth, radius, [](float a, float b) { return std::max(a, b); });
    extremum(depth, radius, [](float a, float b) { return std::min(a, b); });
    BytePlane crowd(width, height), light = luma(image), inner_skin = skin;
    each_pixel(image, [&](int x, int y, uint8_t *) {
        // What the filling added is the depth of the spot; it is 0 where nothing was filled.
        depth.row(y)[x] -= spots.row(y)[x];
        crowd.row(y)[x] = to_byte(255 * smoothstep((depth.row(y)[x] - 6) / 8));
    });
    // After this blur the plane tells which share of the neighbourhood is covered by spots.
    // Removal fades from a share of 0.2 and stops at 0.36, where the spots are texture and no
    // longer single marks.
    blur(crowd, 3 * radius);
    blur(light, 3 * radius);
    // Blurring the mask lowers it near its rim, which keeps the limit below from being met beside
    // hair or background.
    blur(inner_skin, radius);
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        const float deep = depth.row(y)[x];
        if (skin.row(y)[x] <= 101 || deep <= 1) return;
        const float weight = skin.row(y)[x] / 255.f * (1 - features.row(y)[x] / 255.f) * amount *
                             smoothstep((inner_skin.row(y)[x] / 255.f - 0.55f) / 0.35f) *
                             smoothstep((light.row(y)[x] - 62) / 40.f) * smoothstep((deep - 8) / 10) *
                             (1 - smoothstep((crowd.row(y)[x] / 255.f - 0.2f) / 0.16f));
        // With the other weights at 1, a depth of 13 is halfway from 8 to 18, so half of it, 6.5
        // levels, is added. Depths beyond 48 gain nothing more.
        lighten(pixel, weight * std::min(deep, 48.f));
    });
}

struct Chroma {
    float cb, cr;
};

// Without the usual offset of 128, so grey is 0 in both values and differences can be used
// directly.
inline Chroma chroma(const uint8_t *pixel) {
    return {0.5f * pixel[0] - 0.168736f * pixel[2] - 0.331264f * pixel[1],
            0.5f * pixel[2] - 0.418688f * pixel[1] - 0.081312f * pixel[0]};
}

// Draws the colour of each skin pixel, and to a lesser degree its light, towards the average of
// the skin around it.
inline void even_skin_tone(ImageBuffer &image, const BytePlane &skin, const FaceRecord &face, float amount) {
    // The averages need the colours from before; reading the picture itself would mix in rows that
    // are already evened.
    const ImageBuffer before = image;
    const BytePlane features = feature_mask({face}, image.width, image.height);
    BytePlane light = luma(image);
    blur(light, std::clamp(int(std::lround(0.012f * face.face_w)), 2, 10));
    // A face 200 pixels wide gives a reach of 14, and so a window of 29 by 29 pixels, cut off at
    // the picture's border.
    const int reach = std::clamp(int(std::lround(0.07f * face.face_w)), 4, 64);
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        const float nx = (x - face.centre_x) / (0.54f * face.face_w), ny = (y - face.centre_y) / (0.58f * face.face_h);
        // Full inside an ellipse around the face's centre, then fading to 0 where nx * nx + ny *
        // ny reaches 1.
        const float on_face = 1 - smoothstep((nx * nx + ny * ny - 0.38f) / 0.62f);
        if (skin.row(y)[x] <= 79 || features.row(y)[x] || on_face <= 0.001f) return;
        float sum = 0, sum_light = 0, sum_cb = 0, sum_cr = 0, area = 0;
        for (int j = std::max(y - reach, 0); j <= std::min(y + reach, image.height - 1); ++j)
            for (int i = std::max(x - reach, 0); i <= std::min(x + reach, image.width - 1); ++i) {
                // Features add nothing to the sums but still count in the area, so a window full
                // of brows or lips falls below the half that is required next.
                const float weight = features.row(j)[i] ? 0 : skin.row(j)[i] / 255.f;
                const Chroma c = chroma(before.row(j) + i * 4);
                sum += weight, sum_light += weight * light.row(j)[i], ++area;
                sum_cb += weight * c.cb, sum_cr += weight * c.cr;
            }
        // Also keeps the divisions by sum away from zero.
        if (sum < 1 || sum / area < 0.5f) return;
        const float edge = std::max(std::abs(at(light, x + 1, y) - at(light, x - 1, y)),
                                    std::abs(at(light, x, y + 1) - at(light, x, y - 1)));
        const float darker = sum_light / sum - light.row(y)[x];
        const float a = (1 - smoothstep((edge - 3) / 9)) * smoothstep((sum / area - 0.5f) / 0.35f) * skin.row(y)[x] /
                        255 * on_face * amount;
        // Differences of up to 10 levels are halved by this, by at most 4 levels, and beyond 22
        // they are taken as real shading and left: at full weight a pixel 6 levels too dark gains
        // 3.
        const float lift = (1 - smoothstep((std::abs(darker) - 10) / 12)) * std::clamp(darker / 2, -4.f, 4.f) * a;
        const Chroma own = chroma(pixel);
        const float cb = std::clamp(sum_cb / sum - own.cb, -7.f, 7.f) * 0.85f * a;
        const float cr = std::clamp(sum_cr / sum - own.cr, -7.f, 7.f) * 0.85f * a;
        // Turns the chroma shift back into colours. The lift is the same in all three, so light
        // and colour are corrected independently.
        pixel[0] = to_byte(pixel[0] + 1.772f * cb + lift);
        pixel[1] = to_byte(pixel[1] - 0.344136f * cb - 0.714136f * cr + lift);
        pixel[2] = to_byte(pixel[2] + 1.402f * cr + lift);
    });
}

// Evens small differences in light over the face and gives extra light to forehead, eye area and
// the folds beside the mouth, where shadows gather.
inline void lift_face_shadows(ImageBuffer &image, const BytePlane &skin, const FaceRecord &face, float lift,
                              float zone_lift) {
    const BytePlane features = feature_mask({face}, image.width, image.height), light = luma(image);
    BytePlane around = light;
    blur(around, std::clamp(int(std::lround(0.012f * face.face_w)), 2, 8));
    const Point left = centre_of(face, landmarks::left_eye), right = centre_of(face, landmarks::right_eye);
    const Point nose = centre_of(face, landmarks::nose), lips = centre_of(face, landmarks::lips);
    // The lower limit keeps the height of the fold zones above zero when nose and lips lie close
    // together or the wrong way round.
    const float w = face.face_w, h = face.face_h, fold = std::max(0.65f * (lips.y - nose.y), 0.08f * h);
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        // An ellipse that counts fully in its middle and not at all from its rim on.
        const auto zone = [&](float centre_x, float centre_y, float rx, float ry) {
            const float nx = (x - centre_x) / rx, ny = (y - centre_y) / ry;
            return 1 - smoothstep((nx * nx + ny * ny - 0.35f) / 0.65f);
        };
        if (skin.row(y)[x] <= 79 || features.row(y)[x]) return;
        // Takes the strongest zone instead of their sum, so overlapping zones do not lift twice.
        const float shadow = std::max({zone(face.centre_x, face.centre_y - 0.3f * h, 0.34f * w, 0.13f * h),
                                       zone(right.x + 0.12f * w, right.y + 0.035f * h, 0.11f * w, 0.12f * h),
                                       zone(left.x - 0.12f * w, left.y + 0.035f * h, 0.11f * w, 0.12f * h),
                                       zone(lips.x + 0.19f * w, (nose.y + lips.y) / 2, 0.075f * w, fold),
                                       zone(lips.x - 0.19f * w, (nose.y + lips.y) / 2, 0.075f * w, fold)});
        const float edge = std::max(std::abs(at(light, x + 1, y) - at(light, x - 1, y)),
                                    std::abs(at(light, x, y + 1) - at(light, x, y - 1)));
        const float darker = around.row(y)[x] - light.row(y)[x];
        // Works both ways: pixels darker than their surroundings gain light and brighter ones lose
        // some. A pixel 5 levels too dark gains 1.2 at full lift, and the zones can add 2.25 more.
        float change = (1 - smoothstep((std::abs(darker) - 8) / 10)) * darker * 0.24f * lift;
        if (darker > 1)
            change += std::min(0.45f * darker, 6.f) * zone_lift * shadow * (1 - smoothstep((darker - 22) / 12));
        change *= skin.row(y)[x] / 255.f * zone(face.centre_x, face.centre_y, 0.54f * w, 0.57f * h) *
                  (1 - smoothstep((edge - 10) / 20));
        // Changes of less than half a level are dropped, so they cannot tip a pixel through
        // rounding.
        if (std::abs(change) >= 0.5f) lighten(pixel, std::clamp(change, -4.f, 6.f));
    });
}

struct Lab {
    double l, a, b;
};

// Undoes the sRGB curve, converts to XYZ and scales by the D65 white, so white comes out as
// lightness 100 with a and b close to 0.
inline Lab to_lab(const uint8_t *pixel) {
    const auto linear = [](int level) {
        const double v = level / 255.;
        return v <= 0.04045 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
    };
    const auto curve = [](double t) { return t > 0.008856452 ? std::cbrt(t) : t / 0.12841856 + 0.13793103; };
    const double r = linear(pixel[2]), g = linear(pixel[1]), b = linear(pixel[0]);
    const double x = curve((0.4124564 * r + 0.3575761 * g + 0.1804375 * b) / 0.95047);
    const double y = curve(0.2126729 * r + 0.7151522 * g + 0.072175 * b);
    const double z = curve((0.0193339 * r + 0.119192 * g + 0.9503041 * b) / 1.08883);
    return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

inline void write_lab(const Lab &lab, uint8_t *pixel) {
    const auto curve = [](double t) { return t > 6 / 29. ? t * t * t : (t - 0.13793103) * 0.12841856; };
    const auto level = [](double linear) {
        // Colours outside sRGB can come out negative, and the power below would not give a number
        // for them, so the range is limited first.
        const double v = std::clamp(linear, 0., 1.);
        return to_byte(255 * float(v <= 0.0031308 ? 12.92 * v : 1.055 * std::pow(v, 1 / 2.4) - 0.055));
    };
    const double fy = (lab.l + 16) / 116, x = 0.95047 * curve(lab.a / 500 + fy), y = curve(fy);
    const double z = 1.08883 * curve(fy - lab.b / 200);
    pixel[0] = level(0.0556434 * x - 0.2040259 * y + 1.0572252 * z);
    pixel[1] = level(-0.969266 * x + 1.8760108 * y + 0.041556 * z);
    pixel[2] = level(3.2404542 * x - 1.5371385 * y - 0.4985314 * z);
}

// Raises the lightness of skin in Lab and scales its colour along with it, so that darker skin
// does not turn grey as it gets lighter.
inline void whiten_skin(ImageBuffer &image, const BytePlane &mask, float whiten, float brighten, float rosy) {
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        if (mask.row(y)[x] < 3) return;
        auto [l, a, b] = to_lab(pixel);
        // Falls off in a bell shape around a = 14 and b = 18, with widths of 12 and 14, so colours
        // unlike skin are hardly touched even inside the mask.
        const double skin =
            mask.row(y)[x] / 255. * std::exp(-(a - 14) * (a - 14) / 288) * std::exp(-(b - 18) * (b - 18) / 392);
        const double lips = smoothstep((pixel[2] - pixel[1] - 90) / 40.f);
        const double share = (0.35 + 0.65 * smoothstep((l - 20) / 25)) * (1 - lips) * skin * smoothstep((l - 12) / 22);
        const double dark = 1 - smoothstep((l - 48) / 36);
        // Never more than 12, and fading between lightness 76 and 96 so that bright skin keeps its
        // shading.
        const double lift =
            std::min((8 * brighten * (0.6 + 0.4 * dark) + 10 * whiten) * share * (1 - smoothstep((l - 76) / 20)), 12.);
        // Has to be worked out before the lift is added to l. Lightness 40 with a lift of 12 gives
        // 1 + 12 / 40 = 1.3, and the lower limit of 12 keeps the factor small near black.
        const double colour = 1 + dark * lift / std::max<double>(l, 12);
        l += lift;
        a = a * colour * (1 - 0.03 * whiten * share) + 10 * rosy * skin;
        b *= colour * (1 - 0.07 * whiten * share);
        write_lab({l, a, b}, pixel);
    });
}

inline void reduce_shine(ImageBuffer &image, const BytePlane &mask, float amount) {
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        const float skin = mask.row(y)[x] / 255.f, over = brightness(pixel) - 185;
        if (skin < 0.05f || over <= 0) return;
        // Grows smoothly from nothing at brightness 185. At 220 with full mask and amount, 35 *
        // 0.42 = 14.7 is halved to 7.35 levels; at 255 the cap of 16 applies in full.
        lighten(pixel, -skin * std::min(over * 0.42f, 16.f) * amount * std::min(over / 70, 1.f));
    });
}

inline void sharpen_detail(ImageBuffer &image, float strength) {
    // Neighbours must be read as they were, or sharpening would build on pixels that are already
    // sharpened.
    const ImageBuffer before = image;
    each_pixel(image, [&](int x, int y, uint8_t *pixel) {
        for (int channel = 0; channel < 3; ++channel) {
            const auto level = [&](int dx, int dy) {
                return before.row(std::clamp(y + dy, 0,
                                             image.height - 1))[std::clamp(x + dx, 0, image.width - 1) * 4 + channel] /
                       255.f;
            };
            // The weights add up to 1, so an even area has no detail and stays as it is.
            const float blurred = 0.25f * level(0, 0) +
                                  0.125f * (level(-1, 0) + level(1, 0) + level(0, -1) + level(0, 1)) +
                                  0.0625f * (level(-1, -1) + level(1, -1) + level(-1, 1) + level(1, 1));
            // Limits the detail to about 15 levels, which keeps strong edges from getting bright
            // and dark seams.
            const float detail = std::clamp(level(0, 0) - blurred, -0.06f, 0.06f);
            // Within that limit a strength of -0.5 gives exactly the blurred level, and a strength
            // of 0.5 doubles the detail.
            pixel[channel] = to_byte(255 * (level(0, 0) + 2 * strength * detail));
        }
    });
}

inline void shift_tone_q(ImageBuffer &image, float amount) {
    each_pixel(image, [&](int, int, uint8_t *pixel) {
        const float b = pixel[0] / 255.f, g = pixel[1] / 255.f, r = pixel[2] / 255.f;
        const float y = 0.299f * r + 0.587f * g + 0.114f * b, i = 0.596f * r - 0.274f * g - 0.322f * b;
        // Only q is moved, within the range it can have, while y and i stay. An amount of 0.5 adds
        // 0.026, which is about 11 levels more blue, 4 more red and 4 less green.
        const float q = std::clamp(0.212f * r - 0.523f * g + 0.311f * b + amount * 0.05226f, -0.5226f, 0.5226f);
        pixel[0] = to_byte(255 * (y - 1.105f * i + 1.702f * q));
        pixel[1] = to_byte(255 * (y - 0.272f * i - 0.647f * q));
        pixel[2] = to_byte(255 * (y + 0.956f * i + 0.621f * q));
    });
}

inline void adjust_tone(ImageBuffer &image, const ToneControls &tone) {
    each_pixel(image, [&](int, int, uint8_t *pixel) {
        float levels[3];
        for (int channel = 0; channel < 3; ++channel) {
            // Full brightness adds 36 levels before contrast is applied, so contrast stretches
            // that shift as well.
            const float x = (pixel[channel] + 36 * tone.brightness) / 255;
            levels[channel] = to_byte(((x - 0.5f) * (1 + 0.8f * tone.contrast) + 0.5f) * 255);
        }
        // The grey comes from the rounded levels after contrast, so saturation works around the
        // new brightness and not the old one.
        const float grey = 0.114f * levels[0] + 0.587f * levels[1] + 0.299f * levels[2], warm = 14 * tone.warmth;
        // Saturation -1 leaves only the grey. The factor channel - 1 is -1 for blue, 0 for green
        // and 1 for red, which is how warmth shifts between blue and red.
        for (int channel = 0; channel < 3; ++channel)
            pixel[channel] =
                to_byte((levels[channel] - grey) * (1 + tone.saturation) + grey + warm * float(channel - 1));
    });
}

} // namespace plain
