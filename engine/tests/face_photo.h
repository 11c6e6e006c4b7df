/*
 * Supplies tests with photo bytes read from disk, settings that change nothing, and two owners
 * whose destructors give back a context handle and a buffer. An Output that was never filled
 * passes null to beauty_free_buffer.
 */
#pragma once

#include "engine/glowcore.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <fstream>
#include <iterator>
#include <string>

// Photos with faces that come with dlib's documentation.
inline photo_jpeg::Bytes face_photo(const std::string &name = "2008_002506.jpg") {
    // A file that cannot be opened yields no bytes here, not an error.
    std::ifstream file("/usr/share/doc/libdlib19.1/examples/faces/" + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Two-way settings rest at 0.5; the braces set the remaining ones to zero.
inline BeautyParams neutral_params() {
    BeautyParams params{};
    params.face_slim = params.face_narrow = params.lower_face = params.eye_enlarge = params.neck_slim = 0.5f;
    params.sharpen = params.brightness = params.contrast = params.saturation = params.warmth = 0.5f;
    return params;
}

// A context for the length of a test.
struct TestContext {
    uint64_t handle;
    explicit TestContext(BeautyEngineConfig config = {}) : handle(beauty_context_create(&config)) {}
    // A copy would destroy the same handle a second time.
    TestContext(const TestContext &) = delete;
    ~TestContext() { beauty_context_destroy(handle); }
};

// A buffer that the library handed out.
struct Output {
    uint8_t *bytes = nullptr;
    int32_t length = 0;
    Output() = default;
    Output(const Output &) = delete;
    ~Output() { beauty_free_buffer(bytes); }
    photo_jpeg::Picture picture() const { return photo_jpeg::decode({bytes, size_t(length)}); }
};
