/*
 * Changes colours in place in pictures of four bytes a pixel, in the order blue, green, red and a
 * fourth that the loops here leave alone. Tone, matrix, curves and sharpening treat the whole
 * picture, sharing out its rows, while the eye and teeth functions touch ellipses placed by face
 * points. Settings that would change nothing return early. Sharpening needs unchanged neighbours
 * while it overwrites rows, so it works on saved copies.
 */
#include "engine/colour_kernels.h"

#include "engine/kernel_maths.h"
#include "engine/plane_filters.h"
#include "engine/rows/pixel_rows.h"

#include <cstring>

namespace {

using Curve = std::array<uint8_t, 256>;

// Handles just the rows from first_row up to end_row, so that several threads can work on one eye.
// The caller must have checked that the face has all its points, as they are read by index.
void brighten_area(ImageBuffer &image, const FaceRecord &face, landmarks::Run eye, float strength, int first_row,
                   int end_row) {
    const Point centre = centre_of(face, eye);
    const auto points = face.points.begin() + eye.first, last = points + eye.count;
    const auto [left, right] =
        std::minmax_element(points, last, [](const Point &a, const Point &b) { return a.x < b.x; });
    const auto [top, bottom] =
        std::minmax_element(points, last, [](const Point &a, const Point &b) { return a.y < b.y; });
    // An eye 40 wide and 12 high gets radii of 34 and 23.2. The added 4 keeps them above zero when
    // the eye is closed.
    const float rx = (right->x - left->x) * 0.75f + 4, ry = (bottom->y - top->y) * 1.6f + 4;
    const int first_x = std::max(centre.x - 1.4f * rx, 0.f);
    const int last_x = std::min(centre.x + 1.4f * rx, image.width - 1.f);
    for (int y = std::max(int(centre.y - 1.4f * ry), first_row); y < end_row && y <= centre.y + 1.4f * ry; ++y)
        for (int x = first_x; x <= last_x; ++x) {
            const float nx = (x - centre.x) / rx, ny = (y - centre.y) / ry, distance = nx * nx + ny * ny;
            if (distance > 2) continue;
            // `distance` is squared. The fade starts at 0.6 and is complete at 2, where the pixels
            // end, so no edge shows. The radii of 1.4 in the loops are close to the root of 2.
            const float weight = (1 - smoothstep((distance - 0.6f) / 1.4f)) * strength * 0.22f;
            uint8_t *pixel = image.row(y) + size_t(x) * 4;
            for (int channel = 0; channel < 3; ++channel) {
                const float v = pixel[channel] / 255.f;
                // Black stays black and middle tones gain most: at full weight of 0.22, 0.5 rises
                // by 0.094 and 1 would rise by 0.073 before to_byte.
                pixel[channel] = to_byte(255 * (v + weight * (1 - 0.55f * v) * v / (v + 0.35f)));
            }
        }
}

} // namespace

void adjust_tone(ImageBuffer &image, const ToneControls &tone) {
    const auto off = [](float value) { return std::abs(value) < 0.01f; };
    // The picture is skipped only when all four are off. Otherwise small values are passed on as
    // they are.
    if (off(tone.brightness) && off(tone.contrast) && off(tone.saturation) && off(tone.warmth)) return;
    const float contrast = 1 + 0.8f * tone.contrast;
    each_row(image.height, [&](int y) {
        pixel_rows().adjust_tone(image.row(y), 36 * tone.brightness, contrast, 1 + tone.saturation, 14 * tone.warmth,
                                 image.width);
    });
}

void apply_color_matrix(ImageBuffer &image, const ColorMatrix &m) {
    bool changes = false;
    for (int i = 0; i < 20; ++i)
        changes |= std::abs(m[i] - (i % 6 == 0)) > 0.0001f;
    if (!changes) return;
    each_row(image.height, [&](int y) { pixel_rows().apply_matrix(image.row(y), m.data(), image.width); });
}

void apply_preset_curves(ImageBuffer &image, int preset, float amount) {
    if (preset < 1 || preset > 3 || amount < 0.01f) return;
    struct Look {
        float power, red, green, blue;
    };
    // The second entry is blank because preset 2 uses a contrast line instead of power and gain,
    // which makes its three tables equal.
    constexpr Look looks[]{{0.9f, 1.05f, 1, 0.95f}, {}, {0.85f, 1, 1.02f, 1.05f}};
    const Look &look = looks[preset - 1];
    const auto blended = [&](float gain) {
        Curve table;
        for (int v = 0; v < 256; ++v) {
            const float x = v / 255.f;
            const uint8_t full =
                to_byte(255 * (preset == 2 ? (x - 0.5f) * 1.5f + 0.5f : gain * std::pow(x, look.power)));
            // With `amount` between 0 and 1 the result lies between v and the full effect, so it
            // fits a byte. For preset 2, v = 200 has a full value of 236, and half the amount
            // gives 218.
            table[v] = (full - v) * amount + v;
        }
        return table;
    };
    const Curve blue = blended(look.blue), green = blended(look.green), red = blended(look.red);
    each_row(image.height, [&](int y) {
        uint8_t *pixel = image.row(y);
        for (int x = 0; x < image.width; ++x, pixel += 4) {
            pixel[0] = blue[pixel[0]];
            pixel[1] = green[pixel[1]];
            pixel[2] = red[pixel[2]];
        }
    });
}

void sharpen_detail(ImageBuffer &image, float strength) {
    if (strength == 0 || image.empty()) return;
    const int width = image.width, height = image.height;
    using Row = KeptVector<uint8_t>;
    const auto copy = [&](int y, Row &out) { // with one more pixel at both ends
        const uint8_t *row = image.row(std::clamp(y, 0, height - 1));
        out.resize(size_t(width + 2) * 4);
        std::memcpy(out.data() + 4, row, size_t(width) * 4);
        std::memcpy(out.data(), row, 4);
        std::memcpy(out.data() + size_t(width + 1) * 4, row + size_t(width - 1) * 4, 4);
    };
    // Strips change in place and side by side, so the rows next to each are saved first.
    const int strips = std::clamp(height / 16, 1, 4 * parallel_width()), rows = (height + strips - 1) / strips;
    std::vector<std::array<Row, 2>> beside(strips);
    // This must finish before the first strip starts, or a strip could read rows that its
    // neighbour has already sharpened.
    for (int strip = 0; strip < strips; ++strip) {
        copy(strip * rows - 1, beside[strip][0]);
        copy((strip + 1) * rows, beside[strip][1]);
    }
    parallel_parts(strips, [&](int strip, int) {
        const int end = std::min((strip + 1) * rows, height);
        Row above = std::move(beside[strip][0]), row, below;
        copy(strip * rows, row);
        for (int y = strip * rows; y < end; ++y) {
            // Inside the strip the next row is still unchanged and can be copied now. After the
            // last row, the one below belongs to another strip, so the saved copy is used.
            if (y + 1 < end)
                copy(y + 1, below);
            else
                below = std::move(beside[strip][1]);
            pixel_rows().sharpen(image.row(y), above.data(), row.data(), below.data(), strength, width);
            // Moves the window down by a row. The unsharpened copy of this row becomes `above`,
            // and the oldest buffer is reused for the next copy.
            above.swap(row);
            row.swap(below);
        }
    });
}

void shift_tone_q(ImageBuffer &image, float amount) {
    if (std::abs(amount) < 0.0001f) return;
    each_row(image.height, [&](int y) { pixel_rows().shift_q(image.row(y), amount, image.width); });
}

void brighten_eyes(ImageBuffer &image, const FaceList &faces, float strength) {
    if (strength <= 0 || image.empty()) return;
    // Divided by rows and not by faces, because the areas of two eyes may overlap. A pixel is
    // written by one thread, and faces come in the same order in each range, so the result does
    // not depend on the division.
    parallel_rows(0, image.height, [&](int begin, int end) {
        for (const FaceRecord &face : faces) {
            if (!has_all_points(face)) continue;
            brighten_area(image, face, landmarks::left_eye, strength, begin, end);
            brighten_area(image, face, landmarks::right_eye, strength, begin, end);
        }
    });
}

void whiten_teeth(ImageBuffer &image, const FaceList &faces, float strength) {
    if (strength <= 0 || image.empty()) return;
    for (const FaceRecord &face : faces) {
        if (face.inner_lips.empty()) continue;
        Point low = face.inner_lips[0], high = low;
        for (const Point &point : face.inner_lips) {
            low = {std::min(low.x, point.x), std::min(low.y, point.y)};
            high = {std::max(high.x, point.x), std::max(high.y, point.y)};
        }
        const float rx = (high.x - low.x) / 2, ry = (high.y - low.y) / 2;
        // Leaves out mouths that are closed or tiny, and keeps the divisions below away from zero.
        if (rx < 2 || ry < 2) continue;
        const int left = std::max(low.x - 2, 0.f), right = std::min(high.x + 2, image.width - 1.f);
        for (int y = std::max(low.y - 2, 0.f); y <= std::min(high.y + 2, image.height - 1.f); ++y)
            for (int x = left; x <= right; ++x) {
                // The same as the distance from the box's centre divided by the radius, so 1 is
                // the edge of the ellipse.
                const float nx = (x - low.x) / rx - 1, ny = (y - low.y) / ry - 1, distance = nx * nx + ny * ny;
                if (distance > 1) continue;
                uint8_t *pixel = image.row(y) + size_t(x) * 4;
                const float brightest = std::max({pixel[0], pixel[1], pixel[2]}) / 255.f;
                // For a black pixel this is 0 / 0, but the brightness test on the next line drops
                // it before the value is used.
                const float saturation = 1 - std::min({pixel[0], pixel[1], pixel[2]}) / 255.f / brightest;
                // Teeth are bright and nearly grey; dark gaps, lips and tongue mostly fail one of
                // the two tests.
                if (brightest <= 0.35f || saturation >= 0.35f) continue;
                // Falls from full effect for pure grey to none at a saturation of 0.35, so the
                // limit above leaves no visible step, and fades towards the edge of the ellipse as
                // well.
                const float weight =
                    (0.35f - saturation) * (1 - smoothstep((distance - 0.45f) / 0.55f)) * strength / 0.35f;
                const float grey = 0.299f * pixel[2] + 0.587f * pixel[1] + 0.114f * pixel[0];
                // Pulling the channels towards one value removes a tint while it brightens. Red
                // 160, green 150 and blue 120 have a saturation of 0.25, hence a weight of 0.286
                // at the centre at strength 1. With a target of 236, red rises to about 182 and
                // blue to 153.
                const float target = std::min(grey * 0.25f + 0.78f * 255, 255.f);
                for (int channel = 0; channel < 3; ++channel)
                    pixel[channel] = to_byte(pixel[channel] + weight * (target - pixel[channel]));
            }
    }
}
