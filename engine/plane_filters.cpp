#include "engine/plane_filters.h"

#include "engine/pixel_rows.h"

namespace {

// One pass in one sweep: each row is blurred once as it enters the window, and remembered until it leaves.
BytePlane blurred(const BytePlane &in, int radius) {
    const int width = in.width, window = 2 * radius + 1;
    BytePlane out(width, in.height), ring(width, window);
    std::vector<uint16_t> sums(width);
    std::vector<uint8_t> padded(width + 2 * radius);
    const auto slot = [&](int y) { return ring.row((y + radius) % window); };
    const auto enter = [&](int y) {
        const uint8_t *row = in.row(std::clamp(y, 0, in.height - 1));
        std::fill_n(padded.data(), radius, row[0]);
        std::copy_n(row, width, padded.data() + radius);
        std::fill_n(padded.data() + radius + width, radius, row[width - 1]);
        pixel_rows().blur_row(padded.data() + radius, slot(y), width, radius);
    };
    for (int y = -radius; y < radius; ++y) {
        enter(y);
        const uint8_t *row = slot(y);
        for (int x = 0; x < width; ++x)
            sums[x] = uint16_t(sums[x] + row[x]);
    }
    for (int y = 0; y < in.height; ++y) {
        enter(y + radius);
        pixel_rows().blur_step(sums.data(), slot(y + radius), slot(y - radius), out.row(y), width, radius);
    }
    return out;
}

} // namespace

BytePlane luma_plane(const ImageBuffer &image) {
    BytePlane plane(image.width, image.height);
    each_row(image.height, [&](int y) { pixel_rows().luma(image.row(y), plane.row(y), image.width); });
    return plane;
}

BytePlane box_blur(const BytePlane &plane, int radius, int passes) {
    if (plane.empty()) return {};
    // Strips with all their passes stay in the processor's cache. They reach as far beyond their rows as they blur.
    const int reach = passes * radius, strips = std::clamp(plane.height / (4 * reach + 1), 1, 4 * parallel_width());
    const int rows = (plane.height + strips - 1) / strips;
    BytePlane result(plane.width, plane.height);
    parallel_parts(strips, [&](int strip, int) {
        const int begin = strip * rows, end = std::min(begin + rows, plane.height);
        if (begin >= end) return;
        const int first = std::max(begin - reach, 0), last = std::min(end + reach, plane.height);
        BytePlane part(plane.width, last - first);
        std::copy(plane.row(first), plane.row(last), part.row(0));
        for (int pass = 0; pass < passes; ++pass)
            part = blurred(part, radius);
        std::copy(part.row(begin - first), part.row(end - first), result.row(begin));
    });
    return result;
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
