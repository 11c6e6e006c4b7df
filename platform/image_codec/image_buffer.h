#pragma once

#include "platform/worker_pool/kept_memory.h"

#include <cstdint>

// A picture with four bytes a pixel: blue, green, red, alpha. The top row comes first, rows have no gaps.
struct ImageBuffer {
    int width = 0, height = 0;
    KeptVector<uint8_t> bytes;

    ImageBuffer() = default;
    ImageBuffer(int w, int h) { resize(w, h); } // undefined content

    // Keeps the memory when it suffices. The content is undefined afterwards.
    void resize(int w, int h) {
        width = w;
        height = h;
        bytes.clear(); // so that growing copies nothing
        bytes.resize(size_t(w) * 4 * size_t(h));
    }
    bool empty() const { return bytes.empty(); }
    int stride() const { return width * 4; }
    uint8_t *row(int y) { return bytes.data() + size_t(y) * size_t(stride()); }
    const uint8_t *row(int y) const { return bytes.data() + size_t(y) * size_t(stride()); }
};
