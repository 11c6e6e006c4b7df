#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <utility>
#include <vector>

// Memory for pictures and planes. Released blocks are kept for the next one of about that size, since fresh pages cost
// more than most of what the kernels do with them.
void *take_block(size_t bytes);
void release_block(void *block, size_t bytes);

// Gives everything that is only kept back to the system.
void free_kept_blocks();

template <class T>
struct KeptAllocator {
    using value_type = T;
    KeptAllocator() = default;
    template <class U>
    KeptAllocator(const KeptAllocator<U> &) {}

    T *allocate(size_t count) {
        if (count > size_t(-1) / sizeof(T)) throw std::bad_array_new_length();
        return static_cast<T *>(take_block(count * sizeof(T)));
    }
    void deallocate(T *block, size_t count) { release_block(block, count * sizeof(T)); }

    // New elements without a value stay as they are: whoever needs zeros says so.
    template <class U>
    void construct(U *place) {
        ::new (static_cast<void *>(place)) U;
    }
    template <class U, class... Values>
    void construct(U *place, Values &&...values) {
        std::construct_at(place, std::forward<Values>(values)...);
    }
    bool operator==(const KeptAllocator &) const = default;
};

// KeptVector(n) has undefined values, KeptVector(n, 0) zeros.
template <class T>
using KeptVector = std::vector<T, KeptAllocator<T>>;
