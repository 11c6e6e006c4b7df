/*
 * Brightness extraction, box blur and window maximum for planes of bytes, with the work inside a
 * row left to the routines of pixel_rows(). box_blur cuts the plane into strips that can run in
 * parallel, and each strip sends its own copy through blurred once per pass. max_filter pads the
 * plane and lets pick_from_windows grow the windows, which swaps its two buffers after each step
 * so that the result ends up in the first.
 */
#include "engine/plane_filters.h"

#include "engine/rows/pixel_rows.h"

namespace {

// One pass in one sweep: each row is blurred once as it enters the window, and remembered until it leaves.
BytePlane blurred(const BytePlane &in, int radius) {
    const int width = in.width, window = 2 * radius + 1;
    BytePlane out(width, in.height), ring(width, window);
    // The rows added here are means of at most 255, so even a window of 255 rows sums to no more
    // than 65025 and fits 16 bits.
    std::vector<uint16_t> sums(width);
    std::vector<uint8_t> padded(width + 2 * radius);
    // With radius 2, rows -2 to 2 fill slots 0 to 4, and row 3 then replaces row -2.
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
        // The leaving row is still in the ring, because only the next row to enter takes over its
        // slot.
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
        // Where a strip was cut, the repeated edge is wrong, but the error creeps inwards by only
        // one radius per pass and stays within the rows that are not copied back.
        for (int pass = 0; pass < passes; ++pass)
            part = blurred(part, radius);
        std::copy(part.row(begin - first), part.row(end - first), result.row(begin));
    });
    return result;
}

BytePlane max_filter(const BytePlane &plane, int radius) {
    const int width = plane.width + 2 * radius;
    KeptVector<uint16_t> values(size_t(width) * (plane.height + 2 * radius)), scratch(values.size());
    std::fill(values.begin(), values.end(), 0);
    for (int y = 0; y < plane.height; ++y)
        std::copy_n(plane.row(y), plane.width, &values[size_t(y + radius) * width + radius]);
    pick_from_windows(values, scratch, width, radius, pixel_rows().largest);
    BytePlane result(plane.width, plane.height);
    // A window that begins at column x of the padded plane is centred on column x of the picture,
    // so the result is read without the offset.
    for (int y = 0; y < plane.height; ++y)
        std::copy_n(&values[size_t(y) * width], plane.width, result.row(y));
    return result;
}

void pick_from_windows(KeptVector<uint16_t> &values, KeptVector<uint16_t> &scratch, int width, int radius, Pick pick) {
    const int window = 2 * radius + 1;
    for (const int direction : {1, width})
        for (int covered = 1; covered < window;) { // doubles with every step
            // With radius 3 the covered length goes 1, 2, 4, 7. The last step overlaps what is
            // covered, which changes nothing for a largest or smallest value.
            const int step = std::min(covered, window - covered), distance = step * direction;
            if (int(values.size()) <= distance) return;
            pick(values.data(), values.data() + distance, scratch.data(), int(values.size()) - distance);
            std::swap(values, scratch);
            covered += step;
        }
}
