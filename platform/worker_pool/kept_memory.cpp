#include "platform/worker_pool/kept_memory.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <mutex>

namespace {

constexpr size_t huge_page = 2 << 20;
constexpr size_t most_bytes = 152 << 20; // of all blocks, while some of them are only kept
#ifdef __SANITIZE_ADDRESS__
constexpr size_t smallest_kept = size_t(-1); // so that the sanitizer sees every use after release
#else
constexpr size_t smallest_kept = 1 << 20;
#endif

struct Block {
    void *start;
    size_t bytes;
};

// Never destroyed: pictures may still be released while the process ends.
class Keeper {
public:
    // The smallest kept block that fits well enough, or a new one.
    void *take(size_t bytes) {
        const std::scoped_lock held(lock_);
        auto best = kept_.end();
        for (auto block = kept_.begin(); block != kept_.end(); ++block) {
            const bool fits = block->bytes >= bytes && block->bytes <= 2 * bytes + huge_page;
            if (fits && (best == kept_.end() || block->bytes <= best->bytes)) best = block;
        }
        if (best != kept_.end()) {
            taken_.push_back(*best);
            kept_.erase(best);
        } else {
            taken_.push_back(allocate(bytes));
            forget_beyond(most_bytes);
        }
        return taken_.back().start;
    }

    void release(void *start) {
        const std::scoped_lock held(lock_);
        const auto block = std::ranges::find(taken_, start, &Block::start);
        kept_.push_back(*block);
        taken_.erase(block);
        forget_beyond(most_bytes);
    }

    void forget_all() {
        const std::scoped_lock held(lock_);
        forget_beyond(0);
    }

private:
    Block allocate(size_t bytes) {
        const size_t whole = (bytes + huge_page - 1) / huge_page * huge_page;
        taken_.reserve(taken_.size() + 1);
        kept_.reserve(taken_.size() + kept_.size() + 1); // so that release() needs no memory
        void *const start = std::aligned_alloc(huge_page, whole);
        if (!start) throw std::bad_alloc();
        madvise(start, whole, MADV_HUGEPAGE);
        bytes_ += whole;
        return {start, whole};
    }

    // The longest unused go first.
    void forget_beyond(size_t limit) {
        while (bytes_ > limit && !kept_.empty()) {
            std::free(kept_.front().start);
            bytes_ -= kept_.front().bytes;
            kept_.erase(kept_.begin());
        }
    }

    std::mutex lock_;
    std::vector<Block> kept_, taken_; // the latest last
    size_t bytes_ = 0;                // of both
};

Keeper &keeper() {
    static Keeper *const keeper = new Keeper;
    return *keeper;
}

} // namespace

void *take_block(size_t bytes) {
    if (bytes >= smallest_kept) return keeper().take(bytes);
    constexpr size_t line = 64;
    void *const start = std::aligned_alloc(line, (bytes + line - 1) / line * line);
    if (!start) throw std::bad_alloc();
    return start;
}

void release_block(void *block, size_t bytes) {
    if (bytes >= smallest_kept) {
        keeper().release(block);
    } else {
        std::free(block);
    }
}

void free_kept_blocks() { keeper().forget_all(); }
