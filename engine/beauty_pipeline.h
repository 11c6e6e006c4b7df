#pragma once

#include "engine/beauty_context.h"
#include "platform/photo_jpeg/photo_jpeg.h"

// The road of one picture through a context.
struct Retouched {
    ImageBuffer image; // empty on failure
    int face_count = 0;
    const char *message = "";
};

// Decodes a photo or a live frame to at most `max_side` and retouches it.
Retouched retouch_photo(BeautyContext &context, photo_jpeg::ByteView file, int max_side, const RunSettings &settings);

// The same at the size that the settings or the context give for finished photos.
Retouched retouch_capture(BeautyContext &context, photo_jpeg::ByteView file, const RunSettings &settings);

// A live frame that came as pixels.
Retouched retouch_frame(BeautyContext &context, ImageBuffer frame, const RunSettings &settings);
