/*
 * Removes small dark or reddish spots from skin. A search measures how far each pixel lies below
 * its surroundings, moles can be struck from these depths, and a coarse weight then decides how
 * far the rest is filled. The depths are the shared state: the search writes them, the mole keeper
 * clears some, the filling reads them, so the three must run in this order. Search and mole keeper
 * work in parallel on separate parts of the picture and need no locks.
 */
#include "engine/face_masks.h"
#include "engine/rows/pixel_rows.h"
#include "engine/skin_kernels.h"
#include "engine/skin_runs.h"

namespace {

constexpr int depth_unit = 4; // depths are kept in quarters of a level, up to 63

// How much darker than its surroundings each pixel is, where it belongs to a spot narrower than 2 × radius + 1 pixels
// (a morphological closing minus the picture). Reddish counts as dark. Works in tiles that fit into the processor's
// cache; those without skin are left out and undefined.
struct Spots {
    BytePlane depth;
    Field crowd; // the share of each cell that belongs to spots
};

// Each tile writes only its own part of depth and crowd, but reads the picture beyond its edges.
class SpotSearch {
public:
    SpotSearch(const ImageBuffer &image, const BytePlane &skin, int radius)
        : image_(image), skin_(skin),
          radius_(radius), spots_{BytePlane(image.width, image.height),
                                  Field(cells_for(image.width), cells_for(image.height), 0)} {}

    Spots run() {
        const int columns = (image_.width + tile_width - 1) / tile_width;
        const int rows = (image_.height + tile_height - 1) / tile_height;
        parallel_parts(columns * rows,
                       [&](int tile, int) { search(tile % columns * tile_width, tile / columns * tile_height); });
        // Moves the result out, so an object can run only once.
        return std::move(spots_);
    }

private:
    // Both must be multiples of cell_size, or neighbouring tiles would write to the same cell of
    // crowd.
    static constexpr int tile_width = 256, tile_height = 128;

    void search(int left, int top) {
        // The closing looks radius pixels to each side twice, so a tile needs twice that as its
        // border, or seams would show. With a radius of 3, a full tile of 256 × 128 needs a buffer
        // of 268 × 140.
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

        KeptVector<uint16_t> brightness(size_t(full_width) * full_height), closed(brightness.size()),
            scratch(brightness.size());
        // The loop below fills the whole buffer except where it sticks out of the picture. Zero
        // there never wins the search for the largest.
        const bool at_edge = inside.width() < full_width || inside.height() < full_height;
        if (at_edge) std::fill(brightness.begin(), brightness.end(), 0);
        for (int y = inside.top; y < inside.bottom; ++y)
            pixel_rows().spot_brightness(
                image_.row(y) + size_t(inside.left) * 4, skin_.row(y) + inside.left,
                &brightness[size_t(y - top + border) * full_width + inside.left - left + border], inside.width());
        std::copy(brightness.begin(), brightness.end(), closed.begin());
        // A window of 2 × radius + 1 pixels always reaches past a narrower spot to something
        // brighter, so the spot vanishes. Each result lies at the window's first corner, not its
        // middle: entry 0 of a row now stands for column left - radius, and after the second pass
        // for column left.
        pick_from_windows(closed, scratch, full_width, radius_, pixel_rows().largest);
        // What lies outside the picture must not darken its edge now.
        for (int y = 0; at_edge && y < full_height - border; ++y)
            for (int x = 0; x < full_width - border; ++x) {
                const int column = left - radius_ + x, row = top - radius_ + y;
                if (column < 0 || row < 0 || column >= image_.width || row >= image_.height)
                    closed[size_t(y) * full_width + x] = 0xffff;
            }
        pick_from_windows(closed, scratch, full_width, radius_, pixel_rows().smallest);
        // closed has shifted by the whole border by now and brightness has not, hence the
        // different offsets.
        for (int y = 0; y < height; ++y)
            pixel_rows().spot_depth(&closed[size_t(y) * full_width],
                                    &brightness[size_t(y + border) * full_width + border],
                                    spots_.depth.row(top + y) + left, width);
        count_spots(left, top, width, height);
    }

    void count_spots(int left, int top, int width, int height) {
        for (int y = top; y < top + height; y += cell_size) {
            const uint8_t *rows[cell_size];
            // Past the tile's last row the pointers repeat it, so that shrink_spots gets cell_size
            // valid rows.
            for (int i = 0; i < cell_size; ++i)
                rows[i] = spots_.depth.row(std::min(y + i, top + height - 1)) + left;
            pixel_rows().shrink_spots(rows, spots_.crowd.row(y / cell_size) + left / cell_size, width / cell_size);
        }
    }

    const ImageBuffer &image_;
    const BytePlane &skin_;
    const int radius_;
    Spots spots_;
};

// Finds dark, compact, round spots with strong contrast and takes them out of the depths, so that they stay.
class MoleKeeper {
public:
    MoleKeeper(const ImageBuffer &image, const BytePlane &skin, BytePlane &depth, int largest_side)
        : depth_(depth), largest_side_(largest_side), open_(image.width, image.height) {
        // Only skin runs are marked below, yet take_spot also looks at the cells beside them.
        each_row(open_, [&](int y) { std::fill_n(open_.row(y), open_.width, 0); });
        each_skin_run(skin, [&](int x, int y, int n) {
            pixel_rows().mark_dark(image.row(y) + size_t(x) * 4, skin.row(y) + x, depth.row(y) + x, open_.row(y) + x,
                                   n);
        });
    }

    // Bands run in parallel and decide on the spots inside them. A spot in rows 125 to 130 is cut
    // at row 128, so both parts are only collected; their cells are opened again afterwards and
    // taken as one spot over the full height.
    void run() {
        std::vector<std::vector<Cell>> crossing(size_t(open_.height + band - 1) / band);
        parallel_parts(int(crossing.size()), [&](int i, int) {
            const int top = i * band, bottom = std::min(top + band, open_.height);
            search(top, bottom, [&](const std::vector<Cell> &spot) {
                const bool inside =
                    std::ranges::all_of(spot, [&](const Cell &cell) { return cell.y > top && cell.y < bottom - 1; });
                if (inside) return keep_if_mole(spot);
                crossing[i].insert(crossing[i].end(), spot.begin(), spot.end());
            });
        });
        // Spots at the edge of a band may go on in the next one.
        for (const auto &cells : crossing)
            for (const Cell &cell : cells)
                open_.row(cell.y)[cell.x] = 1;
        std::vector<Cell> spot;
        for (const auto &cells : crossing)
            for (const Cell &cell : cells) {
                if (!open_.row(cell.y)[cell.x]) continue;
                take_spot(cell, 0, open_.height, spot);
                keep_if_mole(spot);
            }
    }

private:
    struct Cell {
        int x, y;
    };
    static constexpr int band = 128;

    // Calls found(spot) for all that lie in these rows.
    template <class Found>
    void search(int top, int bottom, Found found) {
        constexpr int block = 64;
        std::vector<Cell> spot;
        for (int y = top; y < bottom; ++y)
            for (int begin = 0; begin < open_.width; begin += block) {
                const int end = std::min(begin + block, open_.width);
                if (!any_marked(open_.row(y) + begin, end - begin)) continue;
                for (int x = begin; x < end; ++x) {
                    if (!open_.row(y)[x]) continue;
                    take_spot({x, y}, top, bottom, spot);
                    found(spot);
                }
            }
    }

    // Fills in all connected cells and closes them.
    void take_spot(const Cell &seed, int top, int bottom, std::vector<Cell> &spot) {
        spot.clear();
        const auto take = [&](int x, int y) {
            // The limits are tested before the cell is read, and the exchange closes it at once,
            // so that no cell is taken twice.
            if (x >= 0 && y >= top && x < open_.width && y < bottom && std::exchange(open_.row(y)[x], 0))
                spot.push_back({x, y});
        };
        // The seed must be open, or the spot stays empty and keep_if_mole has no spot[0]; both
        // callers check.
        take(seed.x, seed.y);
        for (size_t i = 0; i < spot.size(); ++i) {
            // A copy, because take() may grow the vector and move its storage. The vector is the
            // queue as well as the result. Cells that touch only at a corner are not connected.
            const auto [x, y] = spot[i];
            take(x - 1, y);
            take(x + 1, y);
            take(x, y - 1);
            take(x, y + 1);
        }
    }

    void keep_if_mole(const std::vector<Cell> &spot) {
        Cell low = spot[0], high = spot[0];
        int depth = 0;
        for (const auto &[x, y] : spot) {
            low = {std::min(low.x, x), std::min(low.y, y)};
            high = {std::max(high.x, x), std::max(high.y, y)};
            depth = std::max(depth, int(depth_.row(y)[x]));
        }
        const int width = high.x - low.x + 1, height = high.y - low.y + 1;
        const float shape = float(width) / height;
        // The darkest cell must be at least 30 levels deep, which is stored as 120. A box 10 wide
        // and 5 high has a shape of 2 and needs 20 of its 50 cells, which a thin slanting line
        // would not fill.
        const bool mole = depth >= 30 * depth_unit && spot.size() > 2 && width <= largest_side_ &&
                          height <= largest_side_ && shape >= 0.45f && shape <= 2.2f &&
                          spot.size() >= size_t(0.4f * width * height);
        for (const auto &[x, y] : spot)
            if (mole) depth_.row(y)[x] = 0;
    }

    BytePlane &depth_;
    const int largest_side_;
    BytePlane open_; // dark skin that was not visited yet
};

} // namespace

void remove_blemishes(ImageBuffer &image, const BytePlane &skin, const FaceList &faces, bool keep_moles, float amount,
                      float scale) {
    if (amount < 0.01f || image.empty() || skin.empty()) return;
    scale = std::clamp(scale, 1.f, 6.f);
    const int radius = scaled_radius(2, 1.25f * scale);
    auto [depth, crowd] = SpotSearch(image, skin, radius).run();
    // crowd was counted before, so moles still add to it.
    if (keep_moles) MoleKeeper(image, skin, depth, scaled_radius(6, 4 * scale)).run();

    // Nothing is filled at the edge of skin, in the dark, and where spots lie so close that they are stubble or
    // texture.
    Field light = shrink(image).luma(), inner_skin = shrink(skin);
    blur(crowd, 3 * radius, 1);
    blur(light, 3 * radius, 1);
    blur(inner_skin, radius, 1);
    Field weight = feature_field(faces, image.width, image.height, scaled_radius(4, 2 * scale));
    // Full weight needs a skin share of 0.9, a luma of 102 and a crowd of at most 0.2; it falls to
    // nothing at 0.55, 62 and 0.36. The factors multiply, so a single zero keeps a cell as it is.
    each_row(weight, [&](int y) {
        for (int x = 0; x < weight.width; ++x)
            weight.row(y)[x] = (1 - weight.row(y)[x]) * std::min(amount, 1.f) *
                               smoothstep((inner_skin.row(y)[x] / 255 - 0.55f) / 0.35f) *
                               smoothstep((light.row(y)[x] - 62) / 40) *
                               (1 - smoothstep((crowd.row(y)[x] - 0.2f) / 0.16f));
    });
    // Stays on skin, since depth is undefined in tiles that hold none. The weight exists per cell
    // and is spread to the pixels of each run.
    each_skin_run(skin, [&](int x, int y, int n) {
        FieldRun run;
        expand(weight, x, y, n, run);
        pixel_rows().fill_spots(image.row(y) + size_t(x) * 4, skin.row(y) + x, depth.row(y) + x, run, n);
    });
}
