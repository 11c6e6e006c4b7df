#include "platform/worker_pool/kept_memory.h"

#include <sys/mman.h>

#include <cstdlib>
#include <mutex>

namespace {

constexpr size_t huge_page = 2 << 20, small_page = 4096;
#ifdef __SANITIZE_ADDRESS__
constexpr size_t most_kept = 0; // so that the sanitizer sees every use after release
#else
constexpr size_t most_kept = 96 << 20;
#endif

struct KeptBlock {
    void *start;
    size_t bytes;
};

struct Keeper {
    std::mutex lock;
    std::vector<KeptBlock> blocks; // the latest last
    size_t bytes = 0;
};

// Never destroyed: pictures may still be released while the process ends.
Keeper &keeper() {
    static Keeper *const keeper = new Keeper;
    return *keeper;
}

// Coarse steps, so that pictures of nearly the same size share blocks.
size_t block_size(size_t bytes) {
    const size_t page = bytes >= huge_page ? huge_page : small_page;
    return (bytes + page - 1) / page * page;
}

} // namespace

void *take_block(size_t bytes) {
    const size_t size = block_size(bytes);
    {
        const std::scoped_lock held(keeper().lock);
        auto &blocks = keeper().blocks;
        for (auto block = blocks.rbegin(); block != blocks.rend(); ++block) {
            if (block->bytes != size) continue;
            void *const start = block->start;
            blocks.erase(std::next(block).base());
            keeper().bytes -= size;
            return start;
        }
    }
    void *const start = std::aligned_alloc(size >= huge_page ? huge_page : 64, size);
    if (!start) throw std::bad_alloc();
    if (size >= huge_page) madvise(start, size, MADV_HUGEPAGE);
    return start;
}

void release_block(void *block, size_t bytes) {
    if (!block) return;
    const std::scoped_lock held(keeper().lock);
    keeper().blocks.push_back({block, block_size(bytes)});
    keeper().bytes += block_size(bytes);
    while (keeper().bytes > most_kept) {
        const KeptBlock oldest = keeper().blocks.front();
        keeper().blocks.erase(keeper().blocks.begin());
        keeper().bytes -= oldest.bytes;
        std::free(oldest.start);
    }
}

void free_kept_blocks() {
    const std::scoped_lock held(keeper().lock);
    for (const KeptBlock &block : keeper().blocks)
        std::free(block.start);
    keeper().blocks.clear();
    keeper().bytes = 0;
}
