#pragma once

#include "engine/beauty_context.h"

#include <chrono>
#include <memory>
#include <mutex>
#include <unordered_map>

// All contexts of the process and the lock under which they are made, used and destroyed: runs take turns.
struct EngineTable {
    std::mutex lock;
    uint64_t next_handle = 1; // never used again; 0 once all are spent
    std::unordered_map<uint64_t, std::unique_ptr<BeautyContext>> contexts;
    std::unique_ptr<BeautyContext> legacy; // the one without a handle

    // Null when there is none. Call it under the lock.
    BeautyContext *find(uint64_t handle) const;
};
EngineTable &engine_table();

// The calling thread's message of its latest failure, which success leaves alone.
void set_last_error(const char *message);

void write_message(BeautyResult &result, const char *message);

// Whether a caller's file is there and has a sensible size.
bool is_file(const uint8_t *bytes, int32_t length);

int64_t milliseconds_since(std::chrono::steady_clock::time_point start);

// A copy for the caller, released by beauty_free_buffer(). Null when there is no memory.
uint8_t *copy_for_caller(const void *bytes, size_t size);
