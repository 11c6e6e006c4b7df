#include "platform/film_look/film_look.h"

#include "platform/film_look/film_rows.h"
#include "platform/film_look/glow_map.h"
#include "platform/film_look/grain.h"
#include "platform/worker_pool/kept_memory.h"
#include "platform/worker_pool/worker_pool.h"

#include <algorithm>

namespace {

constexpr int smallest_parallel = 524'288;

// Damaged tables make numbers that are none; these become 0, since they would point far outside the table.
float to_unit(float x) { return x > 0 ? std::min(x, 1.f) : 0; }

// Brings a channel from the domain to 0 to 1, and through its curve when there are some. `channel` is 0 for red.
void prepare_channel(float *values, int n, const ColorTableView &table, size_t channel) {
    const float low = table.domain_min[channel], scale = 1 / (table.domain_max[channel] - low);
    for (int i = 0; i < n; ++i)
        values[i] = to_unit((values[i] - low) * scale);
    const int last = int(table.shaper.size() / 3) - 1;
    if (last < 1) return;
    for (int i = 0; i < n; ++i) {
        const float part = (values[i] - table.shaper_min) / (table.shaper_max - table.shaper_min);
        const float at = to_unit(part) * float(last);
        const int point = std::min(int(at), last - 1);
        const float *const curve = &table.shaper[size_t(point) * 3 + channel];
        values[i] = to_unit(curve[0] + (curve[3] - curve[0]) * (at - float(point)));
    }
}

// Darkens towards the corners; coordinates run from -1 to 1.
class Vignette {
public:
    Vignette(int width, int height, float strength) : width_(width), height_(height), strength_(strength) {}

    void fill(int row, int first, int n, float *factors) const {
        if (strength_ <= 0) {
            std::fill_n(factors, n, 1.f);
            return;
        }
        const float y = centred(row, height_);
        for (int i = 0; i < n; ++i) {
            const float x = centred(first + i, width_);
            const float outside = std::min(std::max(((x * x + y * y) * 0.5f - 0.16f) / 0.84f, 0.f), 1.f);
            factors[i] = 1 - 0.85f * strength_ * outside * outside * (3 - 2 * outside);
        }
    }

private:
    static float centred(int position, int length) {
        return length < 2 ? 0 : 2 * float(position) / float(length - 1) - 1;
    }
    int width_, height_;
    float strength_;
};

} // namespace

void apply_film_look(uint8_t *pixels, int width, int height, size_t stride, const ColorTableView &table,
                     const std::optional<FilmLook> &film) {
    KeptVector<Pixel> cells(table.cells.size() / 3);
    for (size_t i = 0; i < cells.size(); ++i) {
        cells[i] = Pixel{table.cells[i * 3 + 2], table.cells[i * 3 + 1], table.cells[i * 3], 0} * 255;
    }
    const FilmRows::Table rows_table{cells.data(), table.side, table.strength};
    const FilmLook effects = film.value_or(FilmLook());
    const GlowMap glow(pixels, width, height, stride, effects);
    const Grain grain(width, height, effects, table.strength);
    const Vignette vignette(width, height, effects.vignette * table.strength);

    const auto process = [&](int begin, int end) {
        constexpr int block = FilmRows::most_pixels;
        float blue[block], green[block], red[block], darken[block];
        float *const channels[] = {blue, green, red};
        std::vector<float> spread;
        Grain::Row grain_row(grain);
        for (int y = begin; y < end; ++y) {
            uint8_t *const row = pixels + size_t(y) * stride;
            FilmRows::Light light{};
            if (!glow.empty()) light = glow.light_on(y, spread);
            for (int x = 0; x < width; x += block) {
                const int n = std::min(block, width - x);
                film_rows().split(row + x * 4, glow.empty() ? nullptr : &light, channels, n);
                for (size_t c = 0; c < 3; ++c)
                    prepare_channel(channels[c], n, table, 2 - c);
                vignette.fill(y, x, n, darken);
                film_rows().apply_table(row + x * 4, channels, rows_table, darken, n);
                light.columns += block;
            }
            if (grain.empty()) continue;
            const Pixel *const noise = grain_row.noise_on(y).data();
            for (int x = 0; x < width; x += block) {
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
