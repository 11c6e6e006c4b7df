#pragma once

#include "platform/film_look/film_look.h"
#include "platform/film_look/film_rows.h"

#include <vector>

// Bright light spreads in film. The map holds how much comes from around each point, coarsely.
class GlowMap {
public:
    GlowMap(const uint8_t *pixels, int width, int height, size_t stride, const FilmLook &film);

    bool empty() const { return cells_.empty(); }
    // The light along a row of the photo. `spread` keeps the values.
    FilmRows::Light light_on(int row, std::vector<float> &spread) const;

private:
    void collect(const uint8_t *pixels, int photo_width, int photo_height, size_t stride);
    void blur();

    int photo_height_, width_ = 0, height_ = 0;
    FilmRows::Light light_{};
    std::vector<float> cells_; // empty without glow
    std::vector<BetweenPoints> columns_;
};
