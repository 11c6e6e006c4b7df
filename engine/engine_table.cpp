/*
 * Callers hold plain numbers, which the table turns into contexts while its one lock is held.
 * Calls that may fail run through guarded(), which takes the lock, turns an exception into the
 * calling thread's last error and answers with a failure value. A setter checks its whole input
 * before it writes, so a refused call leaves the context as it was. Status calls just read what
 * the context has stored.
 */
#include "engine/engine_table.h"

#include "platform/body_pose/body_pose.h"
#include "platform/face_landmarks/face_landmarks.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <stdexcept>

namespace {

// One buffer per thread, so storing a message needs no lock. At most 255 characters are copied and
// the final byte stays zero, which ends even a truncated message.
thread_local char last_error[256] = "";

constexpr char unknown_context[] = "Invalid or destroyed beauty context";

// Runs `make` under the lock. Its exception becomes the last error, and `failure` the answer.
template <class Result, class Make>
Result guarded(Result failure, const char *unnamed_failure, Make make) {
    // The lock is taken inside the try block, so it is released again before a message is stored,
    // and a failure to lock is reported like any other.
    try {
        const std::scoped_lock turn(engine_table().lock);
        return make(engine_table());
    } catch (const std::exception &error) {
        set_last_error(error.what());
    } catch (...) {
        set_last_error(unnamed_failure);
    }
    return failure;
}

} // namespace

// Never destroyed: a worker may still be inside while the process ends.
EngineTable &engine_table() {
    static EngineTable *const table = new EngineTable;
    return *table;
}

// The table keeps ownership. The pointer is good while the lock is held, since
// beauty_context_destroy() may erase the context afterwards.
BeautyContext *EngineTable::find(uint64_t handle) const {
    const auto context = contexts.find(handle);
    return context == contexts.end() ? nullptr : context->second.get();
}

void set_last_error(const char *message) { std::strncpy(last_error, message, sizeof last_error - 1); }

void write_message(BeautyResult &result, const char *message) {
    std::strncpy(result.message, message, sizeof result.message - 1);
}

bool is_file(const uint8_t *bytes, int32_t length) {
    constexpr int32_t largest = 64 << 20;
    return bytes && length >= 1 && length <= largest;
}

int64_t milliseconds_since(std::chrono::steady_clock::time_point start) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start).count();
}

uint8_t *copy_for_caller(const void *bytes, size_t size) {
    void *const copy = std::malloc(size);
    return static_cast<uint8_t *>(copy ? std::memcpy(copy, bytes, size) : nullptr);
}

int32_t beauty_abi_version() { return 1; }

int32_t beauty_params_size() { return sizeof(BeautyParams); }

int32_t beauty_result_size() { return sizeof(BeautyResult); }

const char *beauty_get_version() { return "glowcore_v2.3_portrait_geometry"; }

// Points into the thread's own buffer. Its next failure overwrites the text, so copy it before
// then.
const char *beauty_get_last_error() { return last_error; }

void beauty_free_buffer(void *buffer) { std::free(buffer); }

int32_t beauty_face_detection_ready() { return face_landmarks_ready(); }

// Adding 2 to 5 fills the gap in its lowest three bits: 7 with body pose, 5 without.
int32_t beauty_geometry_capabilities() { return 5 + (body_pose_available() ? 2 : 0); }

uint64_t beauty_context_create(const BeautyEngineConfig *config) {
    return guarded(uint64_t(0), "Native context creation failed", [&](EngineTable &table) {
        // 0 is the answer for failure and so can't be a handle. Counting past the largest number
        // wraps to 0, which ends creation instead of handing out old handles again.
        if (table.next_handle == 0) throw std::length_error("Beauty context handle space exhausted");
        table.contexts.emplace(table.next_handle, std::make_unique<BeautyContext>(config));
        // Advances after the context is stored, so a constructor that throws uses up no number.
        return table.next_handle++;
    });
}

int32_t beauty_context_destroy(uint64_t handle) {
    return guarded(-1, unknown_context, [&](EngineTable &table) {
        if (table.contexts.erase(handle) == 0) throw std::out_of_range(unknown_context);
        if (table.contexts.empty() && !table.legacy) free_kept_blocks();
        return 0;
    });
}

int32_t glowcore_init(const BeautyEngineConfig *config) {
    return guarded(-1, "Legacy context creation failed", [&](EngineTable &table) {
        // The new context is complete before the old one is released, so a failed call keeps the
        // old one.
        table.legacy = std::make_unique<BeautyContext>(config);
        return 0;
    });
}

void glowcore_destroy() {
    const std::scoped_lock turn(engine_table().lock);
    engine_table().legacy.reset();
}

int32_t beauty_context_set_skin_details(uint64_t handle, const float *values, int32_t bytes) {
    return guarded(-1, "", [&](EngineTable &table) {
        BeautyContext *const context = table.find(handle);
        if (!context || !values || bytes != 4 * sizeof(float)) {
            throw std::invalid_argument("Invalid skin detail context or size");
        }
        if (!std::all_of(values, values + 4, [](float x) { return x >= 0 && x <= 1; })) { // false for NaN as well
            throw std::invalid_argument("Invalid skin detail strength");
        }
        context->details = SkinDetails{values[0], values[1], values[2], values[3] > 0.5f};
        return 0;
    });
}

int32_t beauty_context_set_geometry(uint64_t handle, const void *values, uint32_t bytes) {
    return guarded(-1, "", [&](EngineTable &table) {
        BeautyContext *const context = table.find(handle);
        if (!context || !values || (bytes != 10 * sizeof(float) && bytes != 11 * sizeof(float))) {
            throw std::invalid_argument("Invalid portrait geometry context or size");
        }
        // Callers that send 40 bytes get 0 for the eleventh value; 44 bytes fill them all.
        float v[11] = {};
        std::memcpy(v, values, bytes);
        for (int i = 0; i < 11; ++i) {
            const bool of_face = i >= 4 && i <= 9;
            // Values 4 to 9 may run from -1 to 1, the others from 0 to 1. The negated test refuses
            // NaN too.
            if (!(v[i] >= (of_face ? -1 : 0) && v[i] <= 1))
                throw std::invalid_argument("Invalid portrait geometry strength");
        }
        context->geometry = {v[0], v[1], v[2], v[3], v[4], v[5], v[6], v[7], v[8], v[9], v[10]};
        return 0;
    });
}

namespace {

template <class Value>
int32_t read_status(uint64_t handle, int32_t *bodies, int32_t *other, Value value, const char *failure) {
    // Cleared before any check, so a failed call leaves zeros in whichever outputs were given.
    if (bodies) *bodies = 0;
    if (other) *other = 0;
    return guarded(-1, failure, [&](EngineTable &table) {
        const BeautyContext *const context = table.find(handle);
        if (!context || !bodies || !other) throw std::invalid_argument(failure);
        *bodies = context->status.body_count;
        *other = context->status.*value;
        return 0;
    });
}

} // namespace

int32_t beauty_context_geometry_status(uint64_t handle, int32_t *bodies, int32_t *effects) {
    return read_status(handle, bodies, effects, &GeometryStatus::geometry_flags, "Invalid geometry status arguments");
}

int32_t beauty_context_body_counts(uint64_t handle, int32_t *bodies, int32_t *subjects) {
    return read_status(handle, bodies, subjects, &GeometryStatus::subject_count, "Invalid body count arguments");
}

int32_t beauty_context_local_subjects(uint64_t handle) {
    // Does without guarded(): an unknown handle answers -1 and leaves the last error as it was.
    const std::scoped_lock turn(engine_table().lock);
    const BeautyContext *const context = engine_table().find(handle);
    return context ? context->status.local_subject_count : -1;
}
