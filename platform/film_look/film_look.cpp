#include "platform/film_look/film_look.h"

#include "platform/film_look/glow_map.h"
#include "platform/film_look/grain.h"
#include "platform/film_look/pixel_vector.h"
#include "platform/worker_pool/kept_memory.h"
#include "platform/worker_pool/worker_pool.h"

#include <algorithm>

namespace {

constexpr int smallest_parallel = 524'288;

// The table with its cells as vectors, and everything that is the same for all pixels worked out once.
class ColorLook {
public:
    explicit ColorLook(const ColorTableView &table)
        : table_(table), cells_(table.cells.size() / 3),
          last_(table.side - 1), low_{table.domain_min[2], table.domain_min[1], table.domain_min[0], 0},
          strength_(table.strength) {
        for (size_t i = 0; i < cells_.size(); ++i) {
            const float *rgb = &table.cells[i * 3];
            cells_[i] = Vector{rgb[2], rgb[1], rgb[0], 0} * 255;
        }
        const Vector high{table.domain_max[2], table.domain_max[1], table.domain_max[0], 1};
        scale_ = 1 / (high - low_);
    }

    // Levels of 0 to 255 for an input of 0 to 1. `original` is what partial strength keeps.
    Vector operator()(Vector input, Vector original) const {
        input = clamp((input - low_) * scale_, 0, 1);
        if (table_.shaper.size() > 3) input = shaped(input);
        return original + (clamp(cell_at(input), 0, 255) - original) * strength_;
    }

private:
    Vector shaped(Vector input) const {
        const int last = int(table_.shaper.size() / 3) - 1;
        for (int c = 0; c < 3; ++c) {
            const float part = (input[c] - table_.shaper_min) / (table_.shaper_max - table_.shaper_min);
            const float at = std::clamp(part, 0.f, 1.f) * float(last);
            const int low = int(at);
            const float *curve = table_.shaper.data() + 2 - c;
            const float below = curve[low * 3], above = curve[std::min(low + 1, last) * 3];
            input[c] = std::clamp(below + (above - below) * (at - float(low)), 0.f, 1.f);
        }
        return input;
    }

    Vector cell_at(Vector input) const {
        const Vector at = input * float(last_);
        const IntVector low = __builtin_convertvector(at, IntVector);
        const Vector part = at - __builtin_convertvector(low, Vector);
        const int side = last_ + 1, plane = side * side;
        const int right = low[2] < last_, down = low[1] < last_ ? side : 0, deep = low[0] < last_ ? plane : 0;
        const Vector *const cell = cells_.data() + low[0] * plane + low[1] * side + low[2];
        const auto along_red = [&](const Vector *from) { return from[0] + (from[right] - from[0]) * part[2]; };
        const auto along_green = [&](const Vector *from) {
            const Vector a = along_red(from), b = along_red(from + down);
            return a + (b - a) * part[1];
        };
        const Vector a = along_green(cell), b = along_green(cell + deep);
        return a + (b - a) * part[0];
    }

    const ColorTableView &table_;
    KeptVector<Vector> cells_;
    int last_;
    Vector low_, scale_;
    float strength_;
};

// Darkens towards the corners: the factor at a point, coordinates from -1 to 1.
struct Vignette {
    float strength;
    float operator()(float x, float y) const {
        const float outside = std::clamp(((x * x + y * y) * 0.5f - 0.16f) / 0.84f, 0.f, 1.f);
        return 1 - 0.85f * strength * outside * outside * (3 - 2 * outside);
    }
};

float centred(int position, int length) { return length < 2 ? 0 : 2 * float(position) / float(length - 1) - 1; }

} // namespace

void apply_film_look(uint8_t *pixels, int width, int height, size_t stride, const ColorTableView &table,
                     const std::optional<FilmLook> &film) {
    const ColorLook look(table);
    const FilmLook effects = film.value_or(FilmLook());
    const GlowMap glow(pixels, width, height, stride, effects);
    const Grain grain(width, height, effects, table.strength);
    const Vignette vignette{effects.vignette * table.strength};

    const auto process = [&](int begin, int end) {
        GlowMap::Row glow_row(glow);
        Grain::Row grain_row(grain);
        for (int y = begin; y < end; ++y) {
            uint8_t *const row = pixels + size_t(y) * stride;
            const float down = centred(y, height);
            glow_row.move_to(y);
            for (int x = 0; x < width; ++x) {
                const Vector level = load_pixel(row + x * 4);
                Vector result = look(glow_row.lit(x, level * (1 / 255.f)), level);
                if (vignette.strength > 0) result *= vignette(centred(x, width), down);
                store_pixel(result, row + x * 4);
            }
            grain_row.add(y, row);
        }
    };
    if (int64_t(width) * height < smallest_parallel) {
        process(0, height);
    } else {
        parallel_rows(0, height, process);
    }
}
