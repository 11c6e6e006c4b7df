#pragma once

#include "gpu_bridge/face_shape.h"

#include <cstdint>

struct PixelRect {
    int left, top, right, bottom;
};

// Where faces change a picture, in cells of a few pixels. Everything else is only finished.
class FaceAreas {
public:
    FaceAreas(const std::vector<FaceShape> &faces, int width, int height);

    std::vector<PixelRect> changed() const { return strips(inside, inside); }
    std::vector<PixelRect> elsewhere() const { return strips(far, border); }

    // With a border, as what lies beside a changed pixel is looked at as well.
    std::vector<PixelRect> around() const { return strips(border, inside); }

private:
    enum Place : uint8_t { far, border, inside };

    void add(const FaceShape &face);
    void mark(int left, int top, int right, int bottom, Place place);
    std::vector<PixelRect> strips(Place least, Place most) const;
    PixelRect rect(int x, int y, int end) const;
    Place at(int x, int y) const { return places_[size_t(y * columns_ + x)]; }

    const int width_, height_, columns_, rows_;
    std::vector<Place> places_;
};
