#include "engine/coarse_fields.h"

#include "engine/pixel_rows.h"
#include "engine/plane_filters.h"

#include <cstring>

namespace {

// Rows of a picture whose width is made up to whole cells, with `border` more pixels at both ends. Edges repeat.
class PaddedRows {
public:
    PaddedRows(int width, int bytes_per_pixel, int border)
        : width_(width), bytes_(bytes_per_pixel), border_(border),
          stride_(size_t(cells_for(width) * cell_size + 2 * border) * bytes_per_pixel), memory_(6 * stride_) {}

    const uint8_t *fill(int slot, const uint8_t *row) {
        if (border_ == 0 && width_ % cell_size == 0) return row;
        uint8_t *const start = memory_.data() + slot * stride_, *out = start;
        for (int i = 0; i < border_; ++i, out += bytes_)
            std::memcpy(out, row, bytes_);
        std::memcpy(out, row, size_t(width_) * bytes_);
        for (out += size_t(width_) * bytes_; out < start + stride_; out += bytes_)
            std::memcpy(out, row + size_t(width_ - 1) * bytes_, bytes_);
        return start + border_ * bytes_;
    }

private:
    const int width_, bytes_, border_;
    const size_t stride_;
    std::vector<uint8_t> memory_;
};

// Calls shrink(y, rows): `rows` are those of cell row y, with one more above and below when there is a border.
template <class Picture, class Function>
void each_cell_row(const Picture &picture, int bytes_per_pixel, int border, Function shrink) {
    parallel_rows(0, cells_for(picture.height), [&](int begin, int end) {
        PaddedRows padded(picture.width, bytes_per_pixel, border);
        for (int y = begin; y < end; ++y) {
            const uint8_t *rows[6];
            for (int i = 0; i < cell_size + 2 * border; ++i)
                rows[i] = padded.fill(i, picture.row(std::clamp(y * cell_size + i - border, 0, picture.height - 1)));
            shrink(y, rows);
        }
    });
}

// A box that takes shares of the cells at its ends, so that any width is possible.
struct Box {
    int whole;   // cells on each side of the middle one that count fully
    float share; // of the next ones

    float size() const { return 2 * whole + 1 + 2 * share; }
};

Box box_with_variance(float variance) {
    int k = 0;
    while ((2 * k + 3) * (2 * k + 3) - 1 < 12 * variance)
        ++k;
    const float inner = k * (k + 1) * (2 * k + 1) / 3.f, next = float((k + 1) * (k + 1));
    return {k, (variance * (2 * k + 1) - inner) / (2 * (next - variance))};
}

void blur_along(const float *in, float *out, int n, const Box &box) {
    const auto at = [&](int i) { return in[std::clamp(i, 0, n - 1)]; };
    const float size = 1 / box.size();
    float sum = 0;
    for (int i = -box.whole; i <= box.whole; ++i)
        sum += at(i);
    for (int i = 0; i < n; ++i) {
        const float left = at(i - box.whole - 1), right = at(i + box.whole + 1);
        out[i] = (sum + box.share * (left + right)) * size;
        sum += right - at(i - box.whole);
    }
}

void blur_down(const Field &in, Field &out, int begin, int end, const Box &box) {
    const auto row = [&](int y) { return in.row(std::clamp(y, 0, in.height - 1)); };
    const float size = 1 / box.size(), share = box.share;
    std::vector<float> sums(in.width);
    for (int y = begin - box.whole; y <= begin + box.whole; ++y)
        for (int x = 0; x < in.width; ++x)
            sums[x] += row(y)[x];
    for (int y = begin; y < end; ++y) {
        const float *above = row(y - box.whole - 1), *below = row(y + box.whole + 1), *leaving = row(y - box.whole);
        float *to = out.row(y), *sum = sums.data();
        for (int x = 0; x < in.width; ++x) {
            to[x] = (sum[x] + share * (above[x] + below[x])) * size;
            sum[x] += below[x] - leaving[x];
        }
    }
}

} // namespace

Field ColourFields::luma() const {
    Field luma(blue.width, blue.height);
    each_row(luma.height, [&](int y) {
        for (int x = 0; x < luma.width; ++x)
            luma.row(y)[x] = 0.299f * red.row(y)[x] + 0.587f * green.row(y)[x] + 0.114f * blue.row(y)[x];
    });
    return luma;
}

ColourFields shrink(const ImageBuffer &image) {
    const int width = cells_for(image.width), height = cells_for(image.height);
    ColourFields fields{Field(width, height), Field(width, height), Field(width, height)};
    each_cell_row(image, 4, 0, [&](int y, const uint8_t *const *rows) {
        pixel_rows().shrink_colour(rows, fields.blue.row(y), fields.green.row(y), fields.red.row(y), width);
    });
    return fields;
}

Field shrink(const BytePlane &plane) {
    Field field(cells_for(plane.width), cells_for(plane.height));
    each_cell_row(plane, 1, 0, [&](int y, const uint8_t *const *rows) {
        pixel_rows().shrink_bytes(rows, field.row(y), field.width);
    });
    return field;
}

Field gradient(const BytePlane &luma) {
    Field field(cells_for(luma.width), cells_for(luma.height));
    each_cell_row(luma, 1, 1, [&](int y, const uint8_t *const *rows) {
        pixel_rows().shrink_gradient(rows, field.row(y), field.width);
    });
    return field;
}

void blur(Field &field, float radius, int passes, Origin origin) {
    // Shrinking and expanding blur as well; what is left to do comes from the variances.
    constexpr float of_cells = 15 / 12.f + 16 / 6.f;
    const float wanted = passes * ((2 * radius + 1) * (2 * radius + 1) - 1) / 12;
    const float left = std::max(wanted - (origin == Origin::pixels ? of_cells : 0), 0.f);
    const Box box = box_with_variance(left / (cell_size * cell_size) / passes);
    Field scratch(field.width, field.height);
    const int strips = 2 * parallel_width(), rows = (field.height + strips - 1) / strips;
    for (int pass = 0; pass < passes; ++pass) {
        each_row(field.height, [&](int y) { blur_along(field.row(y), scratch.row(y), field.width, box); });
        parallel_parts(strips, [&](int strip, int) {
            blur_down(scratch, field, strip * rows, std::min((strip + 1) * rows, field.height), box);
        });
    }
}

Field crop(const Field &field, int left, int top, int width, int height) {
    Field part(width, height);
    for (int y = 0; y < height; ++y)
        std::copy_n(field.row(top + y) + left, width, part.row(y));
    return part;
}

void expand(const Field &field, int x, int y, int n, FieldRun &out) {
    // Cell centres lie at 1.5, 5.5 and so on.
    const float at = (y + 0.5f) / cell_size - 0.5f + 1; // never negative, so that truncating rounds down
    const int upper = int(at) - 1;
    pixel_rows().expand(field.row(std::max(upper, 0)), field.row(std::min(upper + 1, field.height - 1)), at - int(at),
                        out, x / cell_size, cells_for(n), field.width);
}
