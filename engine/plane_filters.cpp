#include "engine/plane_filters.h"

#include "engine/pixel_rows.h"

#include <cstring>

namespace {

// Blurs rows `begin` to `end` in one sweep: each row is blurred once as it enters the window and remembered until it
// leaves.
void blur_strip(const BytePlane &in, BytePlane &out, int begin, int end, int radius) {
    const int width = in.width, window = 2 * radius + 1;
    std::vector<uint8_t> ring(size_t(window) * width);
    std::vector<uint16_t> sums(width);
    std::vector<uint32_t> scratch(width + window + 1);
    const auto slot = [&](int y) { return ring.data() + size_t((y - begin + radius) % window) * width; };
    const auto enter = [&](int y) {
        const int row = std::clamp(y, 0, in.height - 1);
        if (row != y && y > begin - radius) // an edge repeats
            std::memcpy(slot(y), slot(y - 1), width);
        else
            pixel_rows().blur_row(in.row(row), slot(y), scratch.data(), width, radius);
    };
    for (int y = begin - radius; y < begin + radius; ++y) {
        enter(y);
        const uint8_t *row = slot(y);
        for (int x = 0; x < width; ++x)
            sums[x] = uint16_t(sums[x] + row[x]);
    }
    for (int y = begin; y < end; ++y) {
        enter(y + radius);
        pixel_rows().blur_step(sums.data(), slot(y + radius), slot(y - radius), out.row(y), width, radius);
    }
}

} // namespace

BytePlane luma_plane(const ImageBuffer &image) {
    BytePlane plane(image.width, image.height);
    each_row(image.height, [&](int y) { pixel_rows().luma(image.row(y), plane.row(y), image.width); });
    return plane;
}

BytePlane box_blur(const BytePlane &plane, int radius, int passes) {
    if (plane.empty()) return {};
    const int strips = std::clamp(plane.height / (4 * radius + 1), 1, 4 * parallel_width());
    const int rows = (plane.height + strips - 1) / strips;
    BytePlane blurred(plane.width, plane.height), before;
    for (int pass = 0; pass < passes; ++pass) {
        if (pass > 0) {
            if (before.empty()) before = BytePlane(plane.width, plane.height);
            std::swap(before, blurred);
        }
        const BytePlane &from = pass == 0 ? plane : before;
        parallel_parts(strips, [&](int strip, int) {
            blur_strip(from, blurred, strip * rows, std::min((strip + 1) * rows, plane.height), radius);
        });
    }
    return blurred;
}

BytePlane max_filter(const BytePlane &plane, int radius) {
    BytePlane widened(plane.width, plane.height), result(plane.width, plane.height);
    each_row(plane.height, [&](int y) {
        const uint8_t *in = plane.row(y);
        for (int x = 0; x < plane.width; ++x)
            widened.row(y)[x] =
                *std::max_element(in + std::max(x - radius, 0), in + std::min(x + radius + 1, plane.width));
    });
    each_row(plane.height, [&](int y) {
        uint8_t *out = result.row(y);
        std::copy_n(widened.row(y), plane.width, out);
        for (int other = std::max(y - radius, 0); other < std::min(y + radius + 1, plane.height); ++other)
            for (int x = 0; x < plane.width; ++x)
                out[x] = std::max(out[x], widened.row(other)[x]);
    });
    return result;
}
