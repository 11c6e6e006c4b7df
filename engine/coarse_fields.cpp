/*
 * Shrinks pictures and masks to one value for each cell of 4 × 4 pixels, blurs such fields, and
 * interpolates them back to single pixels. The row kernels take whole cells, so rows are first
 * padded by repeating edge pixels, and rows past the picture are replaced by the nearest one. Work
 * is shared out by cell rows, with padding buffers that belong to one thread's range. The blur is
 * chosen by variance, so that shrinking, blurring and expanding together spread values as far as
 * the requested blur at full size.
 */
#include "engine/coarse_fields.h"

#include "engine/plane_filters.h"
#include "engine/rows/pixel_rows.h"

#include <cstring>

namespace {

// Rows of a picture whose width is made up to whole cells, with `border` more pixels at both ends. Edges repeat.
class PaddedRows {
public:
    PaddedRows(int width, int bytes_per_pixel, int border)
        : width_(width), bytes_(bytes_per_pixel), border_(border),
          stride_(size_t(cells_for(width) * cell_size + 2 * border) * bytes_per_pixel) {}

    // Returns where the first real pixel lies, with the border before it. Without a border and
    // with a width of whole cells, the row itself is returned and the slot stays unused. A width
    // of 10 with a border of 1 becomes 14 pixels: one in front, the 10, and three behind.
    const uint8_t *fill(int slot, const uint8_t *row) {
        if (border_ == 0 && width_ % cell_size == 0) return row;
        // Six slots are enough for a cell's four rows and a border of one. The size does not
        // change after the first call, so pointers handed out for other slots stay valid.
        memory_.resize(6 * stride_);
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
            // For a height of 10 with a border, cell row 2 gets the rows 7, 8, 9, 9, 9, 9.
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

// Finds the box with exactly this variance, in cells. A whole box of n cells has (n * n - 1) / 12,
// so k grows until the next whole box would be enough, and the share at both ends makes up the
// rest. For a variance of 1, k is 1 and the share is (3 - 2) / (2 * (4 - 1)) = 1/6. The share
// stays between 0 and 1.
Box box_with_variance(float variance) {
    int k = 0;
    while ((2 * k + 3) * (2 * k + 3) - 1 < 12 * variance)
        ++k;
    // `inner` is the sum of squared distances over the full cells, `next` the squared distance of
    // the cells that count in part.
    const float inner = k * (k + 1) * (2 * k + 1) / 3.f, next = float((k + 1) * (k + 1));
    return {k, (variance * (2 * k + 1) - inner) / (2 * (next - variance))};
}

// Blurs lines of `n` values, sixteen at once. `load` copies those from `first` on to where they lie side by side,
// `save` brings them back.
template <class Load, class Save>
void blur_lines(int count, int n, const Box &box, int passes, Load load, Save save) {
    constexpr int together = 16;
    // Value i of a line is at 16 * i + line, so the kernel can advance sixteen lines in one step.
    const auto blur_part = [&](int part, int) {
        const int first = part * together, lines = std::min(together, count - first);
        KeptVector<float> values(size_t(n) * together), blurred(values.size());
        // The last group may have fewer lines, but the kernel works through all sixteen places, so
        // the others need defined values.
        if (lines < together) std::fill(values.begin(), values.end(), 0.f);
        load(first, lines, values.data());
        for (int pass = 0; pass < passes; ++pass) {
            pixel_rows().blur_lines(values.data(), blurred.data(), n, box.whole, box.share);
            // The newest result is thus in `values` whatever the number of passes.
            values.swap(blurred);
        }
        save(first, lines, values.data());
    };
    const int parts = (count + together - 1) / together;
    // Small fields are done on the calling thread.
    if (size_t(count) * n >= worth_sharing) return parallel_parts(parts, blur_part);
    for (int part = 0; part < parts; ++part)
        blur_part(part, part + 1);
}

} // namespace

Field ColourFields::luma() const {
    Field luma(blue.width, blue.height);
    each_row(luma, [&](int y) {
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

// Does not use each_cell_row because the rows start at the area's top. On the right, the area's
// own last column is repeated; at the bottom, a cell that reaches past the area takes the
// picture's next rows, and repeats a row only at the picture's end.
SkinFields shrink_skin(const ImageBuffer &image, const BytePlane &skin, const Area &area) {
    const int width = cells_for(area.width()), height = cells_for(area.height());
    SkinFields fields{Field(width, height), {Field(width, height), Field(width, height), Field(width, height)}};
    parallel_rows(0, height, [&](int begin, int end) {
        PaddedRows pixels(area.width(), 4, 0), masks(area.width(), 1, 0);
        for (int y = begin; y < end; ++y) {
            const uint8_t *colours[cell_size], *mask_rows[cell_size];
            for (int i = 0; i < cell_size; ++i) {
                const int row = std::min(area.top + y * cell_size + i, image.height - 1);
                colours[i] = pixels.fill(i, image.row(row) + size_t(area.left) * 4);
                mask_rows[i] = masks.fill(i, skin.row(row) + area.left);
            }
            pixel_rows().shrink_skin(colours, mask_rows, fields.weight.row(y), fields.colour.blue.row(y),
                                     fields.colour.green.row(y), fields.colour.red.row(y), width);
        }
    });
    return fields;
}

Field gradient(const BytePlane &luma) {
    Field field(cells_for(luma.width), cells_for(luma.height));
    // The border gives pixels at the edge of a cell, and of the picture, a neighbour to be
    // compared with.
    each_cell_row(luma, 1, 1, [&](int y, const uint8_t *const *rows) {
        pixel_rows().shrink_gradient(rows, field.row(y), field.width);
    });
    return field;
}

void blur(Field &field, float radius, int passes, Origin origin) {
    // Shrinking and expanding blur as well; what is left to do comes from the variances.
    constexpr float of_cells = 15 / 12.f + 16 / 6.f;
    // Variances of successive blurs add up, and a box of 2 * radius + 1 pixels has the variance
    // (size² - 1) / 12. In of_cells, 15 / 12 is that of averaging four pixels and 16 / 6 that of
    // linear interpolation over a distance of four.
    const float wanted = passes * ((2 * radius + 1) * (2 * radius + 1) - 1) / 12;
    // A blur smaller than what the cells cause by themselves ends at 0, which leaves the field
    // unchanged.
    const float left = std::max(wanted - (origin == Origin::pixels ? of_cells : 0), 0.f);
    // Dividing by 16 turns squared pixels into squared cells. A radius of 10 in three passes wants
    // 110; 106.1 are left, or 2.21 for each pass, which gives two whole cells on each side and a
    // share of 0.08. `passes` must be at least 1.
    const Box box = box_with_variance(left / (cell_size * cell_size) / passes);
    const int width = field.width, height = field.height;
    // Rows are transposed on the way in and out, so that the kernel can treat them like columns.
    blur_lines(
        height, width, box, passes,
        [&](int first, int lines, float *values) {
            for (int line = 0; line < lines; ++line)
                for (int x = 0; x < width; ++x)
                    values[16 * x + line] = field.row(first + line)[x];
        },
        [&](int first, int lines, const float *values) {
            for (int line = 0; line < lines; ++line)
                for (int x = 0; x < width; ++x)
                    field.row(first + line)[x] = values[16 * x + line];
        });
    // Sixteen neighbouring columns already lie side by side, so plain copies do.
    blur_lines(
        width, height, box, passes,
        [&](int first, int lines, float *values) {
            for (int y = 0; y < height; ++y)
                std::copy_n(field.row(y) + first, lines, values + 16 * y);
        },
        [&](int first, int lines, const float *values) {
            for (int y = 0; y < height; ++y)
                std::copy_n(values + 16 * y, lines, field.row(y) + first);
        });
}

// Nothing is clamped here: the rectangle must lie within the field.
Field crop(const Field &field, int left, int top, int width, int height) {
    Field part(width, height);
    for (int y = 0; y < height; ++y)
        std::copy_n(field.row(top + y) + left, width, part.row(y));
    return part;
}

void expand(const Field &field, int x, int y, int n, FieldRun &out) {
    // Cell centres lie at 1.5, 5.5 and so on.
    const float at = (y + 0.5f) / cell_size - 0.5f + 1; // never negative, so that truncating rounds down
    // For y = 5, `at` is 1.875: cell rows 0 and 1 are mixed with 0.875 of the lower one. For y = 0
    // it is 0.625 and `upper` is -1, so both rows become row 0 and the edge value continues
    // outwards. The last cell row does the same at the bottom.
    const int upper = int(at) - 1;
    pixel_rows().expand(field.row(std::max(upper, 0)), field.row(std::min(upper + 1, field.height - 1)), at - int(at),
                        out, x / cell_size, cells_for(n), field.width);
}
