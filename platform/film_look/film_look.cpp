/*
 * Applies a colour table and film effects to a photo in place. The shared parts (cells, input
 * curves, glow, grain, vignette) are made first and only read afterwards, so rows can be worked on
 * in any order and by several threads. Each row goes through the loops of FilmRows in blocks:
 * split, prepare, apply_table, and then grain in a second pass.
 */
#include "platform/film_look/film_look.h"

#include "platform/film_look/film_rows.h"
#include "platform/film_look/glow_map.h"
#include "platform/film_look/grain.h"
#include "platform/worker_pool/kept_memory.h"
#include "platform/worker_pool/worker_pool.h"

#include <algorithm>

namespace {

// In pixels, such as 1024 × 512; a smaller photo is done on the calling thread.
constexpr int smallest_parallel = 524'288;

// What happens to the three channels before the table. Blue comes first, as in the pixels.
class Inputs {
public:
    // The shaper holds red, green, blue for each entry, while the channels run blue, green, red:
    // channel 0 takes component 2. Without a shaper `last` becomes 0, which tells prepare that
    // there is no curve.
    explicit Inputs(const ColorTableView &table) : points_(table.shaper.size() / 3) {
        for (size_t c = 0; c < 3; ++c) {
            const size_t from = 2 - c;
            for (size_t i = 0; i < points_; ++i)
                curves_.push_back(table.shaper[i * 3 + from]);
            const float low = table.domain_min[from];
            inputs_[c] = {low,
                          1 / (table.domain_max[from] - low),
                          nullptr,
                          std::max(int(points_) - 1, 0),
                          table.shaper_min,
                          table.shaper_max - table.shaper_min};
        }
        // Only now, since the vector may move its memory while it grows.
        for (size_t c = 0; c < 3; ++c)
            inputs_[c].curve = curves_.data() + c * points_;
    }
    const FilmRows::Input &operator[](size_t channel) const { return inputs_[channel]; }

private:
    size_t points_;
    std::vector<float> curves_; // one after the other
    std::array<FilmRows::Input, 3> inputs_;
};

// Darkens towards the corners; coordinates run from -1 to 1.
class Vignette {
public:
    Vignette(int width, int height, float strength) : height_(height), strength_(strength) {
        for (int x = 0; x < width && strength > 0; ++x)
            columns_.push_back(distance(x, width));
    }

    // A smooth step from the middle to the corners. With strength 1 the middle has x = y = 0, so
    // `outside` is 0 and the factor 1; in a corner x = y = 1, so `outside` is 1 and the factor
    // 0.15.
    void fill(int row, int first, int n, float *factors) const {
        if (strength_ <= 0) {
            std::fill_n(factors, n, 1.f);
            return;
        }
        const float y = distance(row, height_), most = 0.85f * strength_;
        const float *const x = &columns_[size_t(first)];
        for (int i = 0; i < n; ++i) {
            const float outside = std::min(std::max(((x[i] + y) * 0.5f - 0.16f) * (1 / 0.84f), 0.f), 1.f);
            factors[i] = 1 - most * outside * outside * (3 - 2 * outside);
        }
    }

private:
    // From the middle, squared.
    static float distance(int position, int length) {
        // A single row or column counts as the middle, which also avoids a division by zero.
        const float from_middle = length < 2 ? 0 : 2 * float(position) / float(length - 1) - 1;
        return from_middle * from_middle;
    }
    int height_;
    float strength_;
    std::vector<float> columns_;
};

} // namespace

void apply_film_look(uint8_t *pixels, int width, int height, size_t stride, const ColorTableView &table,
                     const std::optional<FilmLook> &film) {
    KeptVector<Pixel> cells(table.cells.size() / 3);
    for (size_t i = 0; i < cells.size(); ++i) {
        // Turns red, green, blue into the pixels' order and into levels up to 255, as apply_table
        // expects.
        cells[i] = Pixel{table.cells[i * 3 + 2], table.cells[i * 3 + 1], table.cells[i * 3], 0} * 255;
    }
    const Inputs inputs(table);
    const FilmRows::Table rows_table{cells.data(), table.side, table.strength};
    const FilmLook effects = film.value_or(FilmLook());
    // Must come before any row changes, since it reads the highlights of the original pixels. It
    // needs no table strength: glow only alters the channels that look up the table, and
    // apply_table mixes the result with the original by that strength.
    const GlowMap glow(pixels, width, height, stride, effects);
    const Grain grain(width, height, effects, table.strength);
    const Vignette vignette(width, height, effects.vignette * table.strength);

    const auto process = [&](int begin, int end) {
        constexpr int block = FilmRows::most_pixels;
        float blue[block], green[block], red[block], darken[block];
        float *const channels[] = {blue, green, red};
        // The buffer and the grain row belong to one call of `process`, so threads don't share
        // them.
        std::vector<float> spread;
        Grain::Row grain_row(grain);
        for (int y = begin; y < end; ++y) {
            uint8_t *const row = pixels + size_t(y) * stride;
            FilmRows::Light light{};
            if (!glow.empty()) light = glow.light_on(y, spread);
            for (int x = 0; x < width; x += block) {
                const int n = std::min(block, width - x);
                // Leaves the bytes of the row as they are; apply_table still needs them as the
                // original colour.
                film_rows().split(row + x * 4, glow.empty() ? nullptr : &light, channels, n);
                for (size_t c = 0; c < 3; ++c)
                    film_rows().prepare(channels[c], inputs[c], n);
                vignette.fill(y, x, n, darken);
                film_rows().apply_table(row + x * 4, channels, rows_table, darken, n);
                // The loops count from 0 in each block, so the columns must move along with it.
                light.columns += block;
            }
            // Grain waits for the finished row, because its amount depends on the luma after the
            // table and the vignette.
            if (grain.empty()) continue;
            const Pixel *const noise = grain_row.noise_on(y).data();
            for (int x = 0; x < width; x += block) {
                // Only the columns move on; their points count from the start of the row, so
                // `noise` stays where it is.
                film_rows().add_grain(row + x * 4, noise, &grain.columns()[size_t(x)], grain.amplitude(),
                                      std::min(block, width - x));
            }
        }
    };
    if (int64_t(width) * height < smallest_parallel) {
        process(0, height);
    } else {
        parallel_rows(0, height, process);
    }
}
