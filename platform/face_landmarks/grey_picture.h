/*
 * Grey pixels, owned or lent: a view points into the memory of a picture and mustn't outlive it.
 */
#pragma once

#include "platform/worker_pool/kept_memory.h"

#include <cstdint>

// Rows of grey pixels that lie elsewhere.
struct GreyView {
    const uint8_t *pixels;
    int width, height, stride;
};

struct GreyPicture {
    int width = 0, height = 0;
    KeptVector<uint8_t> pixels;

    GreyPicture(int w, int h) : width(w), height(h), pixels(size_t(w) * size_t(h)) {}
    // Some rows of it.
    GreyView view(int top, int bottom) const {
        // From row `top` up to but not including `bottom`; its rows follow each other without
        // gaps.
        return {pixels.data() + ptrdiff_t(top) * width, width, bottom - top, width};
    }
    GreyView view() const { return view(0, height); }
};

GreyPicture resized(const GreyPicture &picture, int width, int height);
