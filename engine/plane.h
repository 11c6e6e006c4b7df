#pragma once

#include "platform/worker_pool/kept_memory.h"

#include <algorithm>
#include <cstdint>

// One value for each pixel of a picture. Masks use 0 for outside and 255 for fully inside.
template <class T>
struct Plane {
    int width = 0, height = 0;
    KeptVector<T> cells;

    Plane() = default;
    Plane(Plane &&) = default;
    Plane &operator=(Plane &&) = default;
    Plane &operator=(const Plane &other) { return *this = Plane(other); }
    Plane(const Plane &other) : Plane(other.width, other.height) { // whole blocks, not value by value
        std::copy(other.cells.begin(), other.cells.end(), cells.begin());
    }
    Plane(int w, int h) : width(w), height(h), cells(size_t(w) * h) {} // undefined content
    Plane(int w, int h, T value) : Plane(w, h) { std::fill(cells.begin(), cells.end(), value); }

    bool empty() const { return cells.empty(); }
    T *row(int y) { return cells.data() + size_t(y) * width; }
    const T *row(int y) const { return cells.data() + size_t(y) * width; }
};

using BytePlane = Plane<uint8_t>;
using FloatPlane = Plane<float>;
