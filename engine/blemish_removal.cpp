#include "engine/face_masks.h"
#include "engine/pixel_rows.h"
#include "engine/skin_kernels.h"
#include "engine/skin_runs.h"

namespace {

constexpr int surer_skin = 139;
constexpr int depth_unit = 4; // depths are kept in quarters of a level, up to 63

// How much darker than its surroundings each pixel is, where it belongs to a spot narrower than 2 × radius + 1 pixels
// (a morphological closing minus the picture). Reddish counts as dark. Works in tiles that fit into the processor's
// cache; those without skin are left out and undefined.
class SpotSearch {
public:
    SpotSearch(const ImageBuffer &image, const BytePlane &skin, int radius)
        : image_(image), skin_(skin), radius_(radius), depth_(image.width, image.height),
          crowd_(cells_for(image.width), cells_for(image.height), 0) {}

    void run() {
        const int columns = (image_.width + tile_width - 1) / tile_width;
        const int rows = (image_.height + tile_height - 1) / tile_height;
        parallel_parts(columns * rows,
                       [&](int tile, int) { search(tile % columns * tile_width, tile / columns * tile_height); });
    }

    const BytePlane &depth() const { return depth_; }
    // The share of each cell that belongs to spots.
    Field take_crowd() { return std::move(crowd_); }

private:
    static constexpr int tile_width = 256, tile_height = 128;
    using Values = std::vector<uint16_t>;
    using Pick = void (*)(const uint16_t *, const uint16_t *, uint16_t *, int);

    void search(int left, int top) {
        const int border = 2 * radius_, width = std::min(tile_width, image_.width - left),
                  height = std::min(tile_height, image_.height - top);
        const int full_width = width + 2 * border, full_height = height + 2 * border;
        const Area inside{std::max(left - border, 0), std::max(top - border, 0),
                          std::min(left + width + border, image_.width),
                          std::min(top + height + border, image_.height)};
        bool skin = false;
        for (int y = inside.top; y < inside.bottom && !skin; ++y)
            skin = any_marked(skin_.row(y) + inside.left, inside.width());
        if (!skin) return;

        Values brightness(size_t(full_width) * full_height), closed, scratch(brightness.size());
        for (int y = inside.top; y < inside.bottom; ++y)
            pixel_rows().spot_brightness(
                image_.row(y) + size_t(inside.left) * 4, skin_.row(y) + inside.left,
                &brightness[size_t(y - top + border) * full_width + inside.left - left + border], inside.width());
        closed = brightness;
        filter(closed, scratch, full_width, full_height, pixel_rows().largest);
        // What lies outside the picture must not darken its edge now.
        const bool at_edge = inside.width() < full_width || inside.height() < full_height;
        for (int y = 0; at_edge && y < full_height - border; ++y)
            for (int x = 0; x < full_width - border; ++x) {
                const int column = left - radius_ + x, row = top - radius_ + y;
                if (column < 0 || row < 0 || column >= image_.width || row >= image_.height)
                    closed[size_t(y) * full_width + x] = 0xffff;
            }
        filter(closed, scratch, full_width, full_height - border, pixel_rows().smallest);
        for (int y = 0; y < height; ++y)
            pixel_rows().spot_depth(&closed[size_t(y) * full_width],
                                    &brightness[size_t(y + border) * full_width + border], depth_.row(top + y) + left,
                                    width);
        count_spots(left, top, width, height);
    }

    // Each value becomes the pick of those to its right and below, as far as the window reaches; that doubles with
    // every step. Rows and columns at the far ends become useless.
    void filter(Values &values, Values &scratch, int width, int height, Pick pick) const {
        const int window = 2 * radius_ + 1;
        for (const int direction : {1, width})
            for (int covered = 1; covered < window;) {
                const int step = std::min(covered, window - covered);
                pick(values.data(), values.data() + step * direction, scratch.data(),
                     width * height - step * direction);
                std::swap(values, scratch);
                covered += step;
            }
    }

    void count_spots(int left, int top, int width, int height) {
        for (int y = 0; y < height; ++y) {
            float *cells = crowd_.row((top + y) / cell_size) + left / cell_size;
            const uint8_t *depth = depth_.row(top + y) + left;
            for (int x = 0; x < width; ++x)
                if (depth[x] > 6 * depth_unit)
                    cells[x / cell_size] +=
                        smoothstep((float(depth[x]) / depth_unit - 6) / 8) / (cell_size * cell_size);
        }
    }

    const ImageBuffer &image_;
    const BytePlane &skin_;
    const int radius_;
    BytePlane depth_;
    Field crowd_;
};

// Finds dark, compact, round spots with strong contrast and takes them out of the depths, so that they stay.
class MoleKeeper {
public:
    MoleKeeper(const ImageBuffer &image, const BytePlane &skin, const BytePlane &depth, int largest_side)
        : image_(image), skin_(skin), depth_(depth), largest_side_(largest_side),
          visited_(image.width, image.height, 0) {}

    BytePlane without_moles() {
        BytePlane others = depth_;
        each_marked([&](int x, int y) {
            if (visit(x, y) && is_mole(x, y))
                for (const Cell &cell : spot_)
                    others.row(cell.y)[cell.x] = 0;
        });
        return others;
    }

private:
    struct Cell {
        int x, y;
    };

    template <class Function>
    void each_marked(Function function) const {
        constexpr int block = 64;
        for (int y = 0; y < image_.height; ++y)
            for (int begin = 0; begin < image_.width; begin += block) {
                const int end = std::min(begin + block, image_.width);
                if (!any_marked(skin_.row(y) + begin, end - begin)) continue;
                for (int x = begin; x < end; ++x)
                    function(x, y);
            }
    }

    bool visit(int x, int y) {
        if (x < 0 || y < 0 || x >= image_.width || y >= image_.height) return false;
        if (skin_.row(y)[x] <= surer_skin || depth_.row(y)[x] <= 20 * depth_unit || visited_.row(y)[x]) return false;
        const uint8_t *pixel = image_.row(y) + size_t(x) * 4;
        if (pixel[2] - pixel[1] >= 65) return false;
        visited_.row(y)[x] = 1;
        return true;
    }

    // Collects the spot that begins here.
    bool is_mole(int first_x, int first_y) {
        spot_ = {{first_x, first_y}};
        Cell low = spot_[0], high = spot_[0];
        int deepest = 0;
        for (size_t i = 0; i < spot_.size(); ++i) {
            const auto [x, y] = spot_[i];
            low = {std::min(low.x, x), std::min(low.y, y)};
            high = {std::max(high.x, x), std::max(high.y, y)};
            deepest = std::max(deepest, int(depth_.row(y)[x]));
            for (const Cell next : {Cell{x - 1, y}, Cell{x + 1, y}, Cell{x, y - 1}, Cell{x, y + 1}})
                if (visit(next.x, next.y)) spot_.push_back(next);
        }
        const int width = high.x - low.x + 1, height = high.y - low.y + 1;
        const float shape = float(width) / height;
        return deepest >= 30 * depth_unit && spot_.size() > 2 && width <= largest_side_ && height <= largest_side_ &&
               shape >= 0.45f && shape <= 2.2f && spot_.size() >= size_t(0.4f * width * height);
    }

    const ImageBuffer &image_;
    const BytePlane &skin_, &depth_;
    const int largest_side_;
    BytePlane visited_;
    std::vector<Cell> spot_;
};

} // namespace

void remove_blemishes(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, bool keep_moles, float amount,
                      float scale) {
    if (amount < 0.01f || image.empty() || skin.empty()) return;
    scale = std::clamp(scale, 1.f, 6.f);
    const int radius = scaled_radius(2, 1.25f * scale);
    SpotSearch search(image, skin, radius);
    search.run();
    BytePlane others;
    if (keep_moles) others = MoleKeeper(image, skin, search.depth(), scaled_radius(6, 4 * scale)).without_moles();
    const BytePlane &depth = keep_moles ? others : search.depth();

    // Nothing is filled at the edge of skin, in the dark, and where spots lie so close that they are stubble or
    // texture.
    Field crowd = search.take_crowd(), light = shrink(image).luma(), inner_skin = shrink(skin);
    blur(crowd, 3 * radius, 1);
    blur(light, 3 * radius, 1);
    blur(inner_skin, radius, 1);
    Field weight = feature_field(faces, image.width, image.height, scaled_radius(4, 2 * scale));
    each_row(weight.height, [&](int y) {
        for (int x = 0; x < weight.width; ++x)
            weight.row(y)[x] = (1 - weight.row(y)[x]) * std::min(amount, 1.f) *
                               smoothstep((inner_skin.row(y)[x] / 255 - 0.55f) / 0.35f) *
                               smoothstep((light.row(y)[x] - 62) / 40) *
                               (1 - smoothstep((crowd.row(y)[x] - 0.2f) / 0.16f));
    });
    each_skin_run(skin, [&](int x, int y, int n) {
        FieldRun run;
        expand(weight, x, y, n, run);
        pixel_rows().fill_spots(image.row(y) + size_t(x) * 4, skin.row(y) + x, depth.row(y) + x, run, n);
    });
}
