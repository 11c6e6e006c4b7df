#pragma once

#include <cstddef>
#include <vector>

// One value for each pixel of a picture, rows packed. Masks use 0 for outside and 255 for fully inside.
template <class T>
struct Plane {
    int width = 0, height = 0;
    std::vector<T> cells;

    Plane() = default;
    Plane(int w, int h) : width(w), height(h), cells(size_t(w) * h) {}

    bool empty() const { return cells.empty(); }
    T *row(int y) { return cells.data() + size_t(y) * width; }
    const T *row(int y) const { return cells.data() + size_t(y) * width; }
};

using BytePlane = Plane<unsigned char>;
using FloatPlane = Plane<float>;
