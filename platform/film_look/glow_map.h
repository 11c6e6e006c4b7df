#pragma once

#include "platform/film_look/film_look.h"
#include "platform/film_look/pixel_vector.h"

#include <vector>

// Bright light spreads in film. The map holds how much comes from around each point, coarsely.
class GlowMap {
public:
    GlowMap(const uint8_t *pixels, int width, int height, size_t stride, const FilmLook &film);

    // Reads the map along a row of the photo.
    class Row {
    public:
        explicit Row(const GlowMap &map) : map_(map), values_(map.cells_.empty() ? 0 : size_t(map.width_)) {}
        void move_to(int y);
        // The pixel, of 0 to 1, with the light that falls onto it.
        Vector lit(int x, Vector pixel) const;

    private:
        const GlowMap &map_;
        std::vector<float> values_;
    };

private:
    float highlight(float luma) const; // how far it glows itself
    void collect(const uint8_t *pixels, int photo_height, size_t stride);
    void blur();

    int photo_width_, photo_height_, width_ = 0, height_ = 0;
    float threshold_;
    Vector color_;
    std::vector<float> cells_; // empty without glow
    struct Place {
        int low, high;
        float part;
    };
    static Place place(int position, int cells, int length);
    std::vector<Place> columns_; // of the photo
};
