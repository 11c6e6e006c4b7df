#pragma once

#include "platform/worker_pool/kept_memory.h"

#include <cstdint>

// Where a pixel lies between two points of a coarser grid.
struct Between {
    int low, high;
    float part;

    Between(int at, int length, int points);
};

struct Channels {
    float blue, green, red;
};

// A blurred copy of a picture. Large pictures are blurred at an eighth of their size.
class SoftCopy {
public:
    SoftCopy(const uint8_t *pixels, int width, int height, size_t stride, int radius, int passes);

    void read_row(int y, Channels *row) const;

private:
    void blur(int radius);

    int width_, height_;          // of the picture
    int columns_, rows_;          // of the copy
    KeptVector<Channels> points_; // of the copy
};
