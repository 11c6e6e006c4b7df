#pragma once

#include "platform/film_look/film_look.h"
#include "platform/film_look/film_rows.h"

#include <vector>

// Film grain: noise on a grid, strongest in the mid tones, smooth between the grid's points.
class Grain {
public:
    Grain(int width, int height, const FilmLook &film, float strength);

    bool empty() const { return columns_.empty(); }
    float amplitude() const { return amplitude_; }
    const std::vector<BetweenPoints> &columns() const { return columns_; }

    // Follows the photo's rows downwards.
    class Row {
    public:
        explicit Row(const Grain &grain) : grain_(grain) {}
        const std::vector<Pixel> &noise_on(int row);

    private:
        const Grain &grain_;
        int64_t grid_row_ = -2;
        std::vector<Pixel> above_, below_, mixed_;
    };

private:
    std::vector<Pixel> noise(uint32_t grid_row) const;

    float amplitude_, cell_;
    bool monochrome_;
    std::vector<BetweenPoints> columns_; // empty without grain
};
