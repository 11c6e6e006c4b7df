/*
 * Exposes the retouching engine as functions that take a pixel frame or a JPEG and hand back
 * pixels or a JPEG. Each export supplies a step that checks its input and retouches and a step
 * that delivers the image, and run_export runs both while it holds the engine table's lock, so
 * calls take turns. Outputs are cleared before anything can fail. Bad input is thrown as an
 * exception inside the steps, and run_export turns it into -1 with a message in the result and in
 * the last error.
 */
#include "engine/beauty_pipeline.h"
#include "engine/engine_table.h"
#include "platform/image_codec/image_codec.h"

#include <cstring>
#include <stdexcept>
#include <utility>

namespace {

constexpr int capture_quality = 95;
constexpr int largest_frame_side = 16384, largest_live_side = 2048;
constexpr int64_t most_frame_bytes = 256'000'000, most_frame_pixels = 64'000'000;

using Handle = std::optional<uint64_t>; // none for the engine without a handle

// Runs retouch(context) and then deliver(image) in the engine's turn and reports to the caller. What they throw goes
// into the last error as well.
template <class Retouch, class Deliver>
int32_t run_export(Handle handle, BeautyResult *result, bool outputs_present, const char *unnamed_failure,
                   Retouch retouch, Deliver deliver) {
    // This check stands before the try block because the handlers write into the result.
    if (!result) {
        set_last_error("Missing output arguments");
        return -1;
    }
    *result = {};
    try {
        // Thrown rather than returned, so that the message reaches the result as well as the last
        // error.
        if (!outputs_present) throw std::invalid_argument("Missing output arguments");
        EngineTable &table = engine_table();
        // Held until delivery is done, as the context found below belongs to the shared table.
        const std::scoped_lock turn(table.lock);
        // Only an absent handle selects the legacy context. A handle of 0 is a value like others
        // and is looked up.
        BeautyContext *const context = handle ? table.find(*handle) : table.legacy.get();
        if (!context) throw std::invalid_argument("Invalid or destroyed beauty context");

        // Starts after the lock is taken, so the time spent waiting for another call is not
        // counted, while delivery is.
        const auto start = std::chrono::steady_clock::now();
        const Retouched retouched = retouch(*context);
        result->face_count = retouched.face_count;
        write_message(*result, retouched.message);
        // An empty image is not delivered. The call then returns -1 with the retouch's own message
        // and face count, and the last error is left as it was.
        result->ok = !retouched.image.empty() && deliver(retouched.image);
        result->elapsed_ms = milliseconds_since(start);
        return result->ok ? 0 : -1;
    } catch (const std::exception &error) {
        set_last_error(error.what());
        write_message(*result, error.what());
    } catch (...) {
        set_last_error(unnamed_failure);
        write_message(*result, unnamed_failure);
    }
    return -1;
}

// Where the caller wants the retouched pixels.
struct PixelOutput {
    uint8_t **pixels;
    int32_t *width, *height;

    // Clears whichever outputs are present even if others are missing, and tells whether all three
    // are there. Callers evaluate it as an argument of run_export, so it has run before any check
    // there.
    bool clear() const {
        if (pixels) *pixels = nullptr;
        if (width) *width = 0;
        if (height) *height = 0;
        return pixels && width && height;
    }
    bool operator()(const ImageBuffer &image) const {
        *pixels = copy_for_caller(image.bytes.data(), image.bytes.size());
        // The size is written only after the copy exists, so a failed allocation leaves a null
        // pointer with 0 by 0.
        if (!*pixels) throw std::runtime_error("Native output allocation failed");
        *width = image.width;
        *height = image.height;
        return true;
    }
};

constexpr char preview_failure[] = "Unexpected native preview failure";

int32_t preview_pixels(Handle handle, const uint8_t *pixels, int32_t width, int32_t height, int32_t stride,
                       PixelOutput output, const BeautyParams *params, BeautyResult *result) {
    const auto retouch = [&](BeautyContext &context) {
        const auto settings = read_params(params);
        // The order matters: width is bounded before 4 * width is computed, and the products are
        // taken in 64 bits because stride has no upper bound of its own. 8000 by 8000 with a
        // stride of 32,000 just passes, at 64,000,000 pixels and 256,000,000 bytes, and one more
        // byte of stride fails.
        const bool fits = pixels && width >= 1 && width <= largest_frame_side && height >= 1 &&
                          height <= largest_frame_side && stride >= 4 * width &&
                          int64_t(height) * stride <= most_frame_bytes && int64_t(width) * height <= most_frame_pixels;
        if (!settings || !fits) throw std::invalid_argument("Invalid preview dimensions, stride or parameters");
        ImageBuffer frame(width, height);
        // Copied row by row because the caller's rows may be padded, and only the first 4 * width
        // bytes of each are read.
        for (int y = 0; y < height; ++y)
            std::memcpy(frame.row(y), pixels + ptrdiff_t(y) * stride, size_t(width) * 4);
        return retouch_frame(context, std::move(frame), *settings);
    };
    return run_export(handle, result, output.clear(), preview_failure, retouch, output);
}

int32_t capture(Handle handle, const uint8_t *jpeg, int32_t length, uint8_t **out_jpeg, int32_t *out_length,
                const BeautyParams *params, BeautyResult *result) {
    if (out_jpeg) *out_jpeg = nullptr;
    if (out_length) *out_length = 0;
    const auto retouch = [&](BeautyContext &context) {
        const auto settings = read_params(params);
        if (!settings || !is_file(jpeg, length)) throw std::invalid_argument("Invalid JPEG input or parameters");
        return retouch_capture(context, {jpeg, size_t(length)}, *settings);
    };
    const auto deliver = [&](const ImageBuffer &image) {
        const photo_jpeg::Bytes encoded = encode_jpeg(image, capture_quality);
        // An encoder that yields nothing makes the call fail without an exception, so the
        // retouch's message stays in the result. A failed allocation below does throw and replaces
        // it.
        if (encoded.empty()) return false;
        *out_jpeg = copy_for_caller(encoded.data(), encoded.size());
        if (!*out_jpeg) throw std::runtime_error("Native output allocation failed");
        *out_length = int32_t(encoded.size());
        return true;
    };
    return run_export(handle, result, out_jpeg && out_length, "Unexpected native capture failure", retouch, deliver);
}

} // namespace

int32_t beauty_context_preview_process(uint64_t handle, const uint8_t *pixels, int32_t width, int32_t height,
                                       int32_t stride, uint8_t **out_pixels, int32_t *out_width, int32_t *out_height,
                                       const BeautyParams *params, BeautyResult *result) {
    return preview_pixels(handle, pixels, width, height, stride, {out_pixels, out_width, out_height}, params, result);
}

// Passes an empty handle, which selects the legacy context. Otherwise the same as the variant with
// a handle.
int32_t beauty_preview_process(const uint8_t *pixels, int32_t width, int32_t height, int32_t stride,
                               uint8_t **out_pixels, int32_t *out_width, int32_t *out_height,
                               const BeautyParams *params, BeautyResult *result) {
    return preview_pixels({}, pixels, width, height, stride, {out_pixels, out_width, out_height}, params, result);
}

int32_t beauty_context_preview_jpeg_process(uint64_t handle, const uint8_t *jpeg, int32_t jpeg_length,
                                            uint8_t **out_pixels, int32_t *out_width, int32_t *out_height,
                                            const BeautyParams *params, BeautyResult *result) {
    const PixelOutput output{out_pixels, out_width, out_height};
    const auto retouch = [&](BeautyContext &context) {
        auto settings = read_params(params);
        if (!settings || !is_file(jpeg, jpeg_length)) throw std::invalid_argument("Invalid preview JPEG or parameters");
        settings->live_preview = true;
        // A positive max_side from the caller wins over the context's own, and both are capped:
        // 1080 stays 1080, 4000 becomes 2048, and 0 takes the context's side, up to 2048.
        const int side = settings->max_side > 0 ? settings->max_side : context.preview_max_side();
        return retouch_photo(context, {jpeg, size_t(jpeg_length)}, std::min(side, largest_live_side), *settings);
    };
    return run_export(handle, result, output.clear(), preview_failure, retouch, output);
}

int32_t beauty_context_capture_process(uint64_t handle, const uint8_t *jpeg, int32_t jpeg_length, uint8_t **out_jpeg,
                                       int32_t *out_length, const BeautyParams *params, BeautyResult *result) {
    return capture(handle, jpeg, jpeg_length, out_jpeg, out_length, params, result);
}

int32_t beauty_capture_process(const uint8_t *jpeg, int32_t jpeg_length, uint8_t **out_jpeg, int32_t *out_length,
                               const BeautyParams *params, BeautyResult *result) {
    return capture({}, jpeg, jpeg_length, out_jpeg, out_length, params, result);
}
