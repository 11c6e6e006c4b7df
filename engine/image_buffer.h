#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <utility>

namespace glow {

// A big piece of memory, aligned to 64 bytes. Released blocks are kept for the next one of about that size, since fresh
// pages cost more than most of what the kernels do with them. The content is undefined.
class Block {
public:
    Block() = default;
    explicit Block(size_t bytes);
    Block(Block &&other) noexcept
        : data_(std::exchange(other.data_, nullptr)), capacity_(std::exchange(other.capacity_, 0)) {}
    Block &operator=(Block &&other) noexcept {
        std::swap(data_, other.data_);
        std::swap(capacity_, other.capacity_);
        return *this;
    }
    ~Block();

    void *data() const { return data_; }
    size_t capacity() const { return capacity_; }

    // Gives everything that is only kept back to the system.
    static void release_kept();

private:
    bool take_kept(size_t bytes);

    void *data_ = nullptr;
    size_t capacity_ = 0;
};

// Rows of single values: luma, masks, blurred planes. Moves are cheap, copies explicit. The content is undefined until
// written; resize() keeps the memory when it suffices.
template <class T>
class Plane {
public:
    Plane() = default;
    Plane(int width, int height) { resize(width, height); }
    Plane(Plane &&other) noexcept { *this = std::move(other); }
    Plane &operator=(Plane &&other) noexcept {
        std::swap(width_, other.width_);
        std::swap(height_, other.height_);
        std::swap(block_, other.block_);
        return *this;
    }

    void resize(int width, int height) {
        const size_t bytes = size_t(width) * size_t(height) * sizeof(T);
        if (bytes > block_.capacity()) block_ = Block(bytes);
        width_ = width;
        height_ = height;
    }
    void fill(T value) {
        for (size_t i = 0; i < size(); ++i)
            data()[i] = value;
    }
    Plane copy() const {
        Plane twin(width_, height_);
        if (size() > 0) std::memcpy(twin.data(), data(), size() * sizeof(T));
        return twin;
    }

    int width() const { return width_; }
    int height() const { return height_; }
    size_t size() const { return size_t(width_) * size_t(height_); }
    bool empty() const { return size() == 0; }
    T *data() { return static_cast<T *>(block_.data()); }
    const T *data() const { return static_cast<const T *>(block_.data()); }
    T *row(int y) { return data() + size_t(y) * size_t(width_); }
    const T *row(int y) const { return data() + size_t(y) * size_t(width_); }

private:
    int width_ = 0, height_ = 0;
    Block block_;
};

using BytePlane = Plane<uint8_t>;
using FloatPlane = Plane<float>;

// A picture with four bytes a pixel: blue, green, red, alpha; the top row first. It owns its pixels, or views a
// caller's, which it never releases.
class ImageBuffer {
public:
    ImageBuffer() = default;
    ImageBuffer(int width, int height) { resize(width, height); }
    ImageBuffer(ImageBuffer &&other) noexcept { *this = std::move(other); }
    ImageBuffer &operator=(ImageBuffer &&other) noexcept {
        std::swap(width_, other.width_);
        std::swap(height_, other.height_);
        std::swap(stride_, other.stride_);
        std::swap(pixels_, other.pixels_);
        std::swap(block_, other.block_);
        return *this;
    }
    static ImageBuffer view(uint8_t *pixels, int width, int height, int stride);

    // Undefined content, rows without gaps; keeps the memory when it suffices. A view becomes an own picture.
    void resize(int width, int height);
    ImageBuffer copy() const;

    int width() const { return width_; }
    int height() const { return height_; }
    int stride() const { return stride_; } // bytes from one row to the next
    bool empty() const { return width_ <= 0 || height_ <= 0; }
    uint8_t *row(int y) { return pixels_ + ptrdiff_t(y) * stride_; }
    const uint8_t *row(int y) const { return pixels_ + ptrdiff_t(y) * stride_; }

private:
    int width_ = 0, height_ = 0, stride_ = 0;
    uint8_t *pixels_ = nullptr;
    Block block_;
};

} // namespace glow
