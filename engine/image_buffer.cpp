/*
 * Serves large memory blocks from a shared store before asking the system, and builds pictures on
 * them. A Block's constructor searches the store, its destructor puts the memory back, and the
 * oldest blocks are freed once the store exceeds its limit. One mutex guards the store, so blocks
 * may be created and released on different threads.
 */
#include "engine/image_buffer.h"

#include <sys/mman.h>

#include <cstdlib>
#include <mutex>
#include <new>
#include <vector>

namespace glow {
namespace {

constexpr size_t huge_page = 2 << 20;
#ifdef __SANITIZE_ADDRESS__
constexpr size_t most_kept = 0; // so that the sanitizer sees every overflow and every late use
#else
constexpr size_t most_kept = 400 << 20;
#endif

struct KeptBlock {
    void *data;
    size_t capacity;
};

// The newest last. Never destroyed: pictures may still be released while the process ends.
struct Keeper {
    std::mutex lock;
    std::vector<KeptBlock> blocks;
    size_t bytes = 0;
};

Keeper &keeper() {
    static Keeper *const keeper = new Keeper;
    return *keeper;
}

} // namespace

Block::Block(size_t bytes) {
    if (bytes == 0) return;
    if (take_kept(bytes)) return;
    const size_t alignment = bytes >= huge_page ? huge_page : 64;
    // aligned_alloc() wants a multiple of the alignment: 3 MiB become 4 MiB, and capacity_ records
    // the larger figure.
    const size_t whole = (bytes + alignment - 1) / alignment * alignment;
    data_ = std::aligned_alloc(alignment, whole);
    if (!data_) throw std::bad_alloc();
    capacity_ = whole;
    if (alignment == huge_page) madvise(data_, whole, MADV_HUGEPAGE);
}

bool Block::take_kept(size_t bytes) {
    const std::scoped_lock held(keeper().lock);
    auto &blocks = keeper().blocks;
    auto best = blocks.end();
    for (auto block = blocks.begin(); block != blocks.end(); ++block) {
        // A request for 10 MiB takes a block of 10 to 20 MiB, so a small one cannot tie up a huge
        // block. The tightest fit wins, the newest among equals.
        const bool fits = block->capacity >= bytes && block->capacity / 2 <= bytes;
        if (fits && (best == blocks.end() || block->capacity <= best->capacity)) best = block;
    }
    if (best == blocks.end()) return false;
    data_ = best->data;
    capacity_ = best->capacity;
    keeper().bytes -= capacity_;
    blocks.erase(best);
    return true;
}

Block::~Block() {
    if (!data_) return;
    const std::scoped_lock held(keeper().lock);
    auto &[lock, blocks, kept] = keeper();
    blocks.push_back({data_, capacity_});
    kept += capacity_;
    // A block that exceeds the limit by itself empties the store and is freed last.
    while (kept > most_kept) {
        std::free(blocks.front().data);
        kept -= blocks.front().capacity;
        blocks.erase(blocks.begin());
    }
}

void Block::release_kept() {
    const std::scoped_lock held(keeper().lock);
    auto &[lock, blocks, kept] = keeper();
    for (const KeptBlock &block : blocks)
        std::free(block.data);
    blocks.clear();
    kept = 0;
}

ImageBuffer ImageBuffer::view(uint8_t *pixels, int width, int height, int stride) {
    ImageBuffer image;
    image.width_ = width;
    image.height_ = height;
    image.stride_ = stride;
    image.pixels_ = pixels;
    return image;
}

void ImageBuffer::resize(int width, int height) {
    const size_t bytes = size_t(width) * 4 * size_t(height);
    // A view's capacity is 0, so any size above 0 gives it memory of its own.
    if (bytes > block_.capacity()) block_ = Block(bytes);
    width_ = width;
    height_ = height;
    stride_ = width * 4;
    pixels_ = static_cast<uint8_t *>(block_.data());
}

ImageBuffer ImageBuffer::copy() const {
    ImageBuffer twin(width_, height_);
    // Goes row by row, as a view's rows may have gaps while the twin's have none.
    for (int y = 0; y < height_; ++y)
        std::memcpy(twin.row(y), row(y), size_t(width_) * 4);
    return twin;
}

} // namespace glow
