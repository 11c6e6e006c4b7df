#pragma once

#include "platform/film_look/film_look.h"
#include "platform/film_look/pixel_vector.h"

#include <vector>

// Film grain: noise on a lattice, strongest in the mid tones, smooth between the lattice's points.
class Grain {
public:
    Grain(int width, int height, const FilmLook &film, float strength);

    class Row {
    public:
        explicit Row(const Grain &grain)
            : grain_(grain), above_(size_t(grain.lattice_width_)), below_(above_.size()), points_(above_.size()) {}
        void add(int y, uint8_t *row);

    private:
        void move_to(uint32_t lattice_row);

        const Grain &grain_;
        int64_t lattice_row_ = -2;
        std::vector<Vector> above_, below_; // the lattice's rows around the photo's row
        std::vector<Vector> points_;        // mixed from both
    };

private:
    Vector noise(uint32_t row, uint32_t column) const;

    int width_, lattice_width_ = 0;
    float amplitude_, cell_;
    bool monochrome_;
    struct Place {
        int point;
        float part;
    };
    std::vector<Place> columns_; // of the photo; empty without grain
};
