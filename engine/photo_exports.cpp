/*
 * Two exports that work on a JPEG without a retouching context: one scales and optionally mirrors
 * it, the other lists faces as fractions of the picture. Both answer failures with negative codes
 * and let no exception out. Only the face search takes the engine's lock.
 */
#include "engine/engine_table.h"
#include "engine/face_detection.h"
#include "platform/image_codec/image_codec.h"

#include <algorithm>
#include <cmath>

int32_t beauty_scale_jpeg(const uint8_t *jpeg, int32_t jpeg_length, int32_t mirror, int32_t max_side,
                          uint8_t **out_jpeg, int32_t *out_length) {
    constexpr int default_side = 2400, quality = 95;
    // With -1 the outputs are untouched; later failures leave them null and zero.
    if (!jpeg || !out_jpeg || !out_length || jpeg_length <= 0) return -1;
    *out_jpeg = nullptr;
    *out_length = 0;
    try {
        std::optional<ImageBuffer> image =
            decode_image({jpeg, size_t(jpeg_length)}, max_side > 0 ? max_side : default_side);
        if (!image) return -2;
        if (image->empty()) return -3;
        if (mirror) {
            const photo_jpeg::PixelView view(image->bytes.data(), image->width, image->height, size_t(image->stride()),
                                             photo_jpeg::PixelFormat::bgra);
            // Mirroring writes to a second buffer, which then replaces the first.
            ImageBuffer mirrored(image->width, image->height);
            turn_pixels(view, photo_jpeg::Turn::mirror, mirrored.bytes.data(), size_t(mirrored.stride()));
            image = std::move(mirrored);
        }
        const photo_jpeg::Bytes encoded = encode_jpeg(*image, quality);
        if (encoded.empty()) return -4;
        *out_jpeg = copy_for_caller(encoded.data(), encoded.size());
        if (!*out_jpeg) return -5;
        *out_length = int32_t(encoded.size());
        return 0;
    } catch (...) { // memory, as all else is answered above
        return -5;
    }
}

int32_t beauty_detect_metering_faces(const uint8_t *jpeg, int32_t jpeg_length, float *rectangles, int32_t max_faces) {
    constexpr int analysed_side = 960, most_faces = 32;
    constexpr float smallest = 0.01f, furthest = 1.001f;
    // rectangles needs room for four floats per face, up to max_faces of them.
    if (!rectangles || !jpeg || jpeg_length < 1 || max_faces < 1 || max_faces > most_faces) return -1;
    try {
        const std::scoped_lock turn(engine_table().lock);
        // As stored: the camera meters in the coordinates of its sensor.
        const auto image = decode_image({jpeg, size_t(jpeg_length)}, 0, photo_jpeg::Turn::none);
        if (!image || image->empty()) return -2;
        const ImageBuffer resized = resize_to_fit(*image, analysed_side);
        // An empty resize result means the full picture is searched instead.
        const ImageBuffer &analysed = resized.empty() ? *image : resized;
        const auto width = float(analysed.width), height = float(analysed.height);
        int written = 0;
        for (const FaceRecord &face : build_face_list(analysed, FaceSearch::photo)) {
            const float box[] = {face.box_x / width, face.box_y / height, face.box_w / width, face.box_h / height};
            // In a picture 960 wide, a box must span at least 9.6 pixels. The far edges may pass 1
            // by a thousandth, which absorbs rounding.
            const bool inside = box[0] >= 0 && box[1] >= 0 && box[2] >= smallest && box[3] >= smallest &&
                                box[0] + box[2] <= furthest && box[1] + box[3] <= furthest;
            // Once the array is full, further faces are passed over.
            if (inside && written < max_faces) std::copy_n(box, 4, rectangles + 4 * written++);
        }
        return written;
    } catch (...) {
        return -3;
    }
}
