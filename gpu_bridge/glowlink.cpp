/*
 * Turns an encoded photo into a retouched JPEG behind C functions that answer with a code. The
 * exported retouching functions lead through bridge_apply_beauty_gpu_v2() to apply(), which checks
 * the arguments, and on to retouched(), which decodes, looks for faces, draws and encodes. Work
 * that can throw runs inside answer(), where exceptions become codes. One Bridge serves the whole
 * process, and its lock has to be held before the Retoucher in it is opened, used or thrown away.
 */
#include "gpu_bridge/glowlink.h"

#include "gpu_bridge/graphics_chip.h"
#include "gpu_bridge/retouch_chain.h"
#include "platform/image_codec/image_codec.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <mutex>

namespace {

using photo_jpeg::Bytes;

struct NoPhoto : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The chip and what it keeps, from the first photo on. A failure throws them away, and the next photo begins anew.
class Retoucher {
public:
    // What the chain keeps on the chip can be deleted only while its context is current, so the
    // chain goes within a turn, before chip_ destroys that context.
    ~Retoucher() {
        try {
            const GraphicsChip::Turn turn(chip_);
            chain_.reset();
        } catch (const GraphicsError &) {
            // All that the chain had on the chip is lost already.
        }
    }

    const std::string &chip() const { return chip_.name(); }

    void retouch(ImageBuffer &picture, const std::vector<FaceShape> &faces, const ChainSettings &settings) {
        const GraphicsChip::Turn turn(chip_);
        // Building the chain already uploads a texture, so it has to wait until the turn has made
        // the context current.
        if (!chain_) chain_.emplace();
        chain_->put(picture.bytes.data(), picture.width, picture.height);
        chain_->retouch(faces, settings);
        chain_->take(picture.bytes.data());
        // The chain checks its own drawing at the end of retouch(); this catches what goes wrong
        // while the pixels are read back.
        check_drawing();
    }

private:
    GraphicsChip chip_;
    std::optional<RetouchChain> chain_;
};

struct Bridge {
    std::mutex lock;
    std::unique_ptr<Retoucher> retoucher;

    // The caller holds the lock. Without a usable chip the constructor throws before the
    // assignment, so the pointer stays null and the next call searches again.
    Retoucher &open() {
        if (!retoucher) retoucher = std::make_unique<Retoucher>();
        return *retoucher;
    }
};

// Never destroyed: a photo may still be drawn when the program ends.
Bridge &bridge() {
    static Bridge &bridge = *new Bridge;
    return bridge;
}

template <class Work>
int32_t answer(Work work) {
    // NoPhoto and NoGraphicsChip are std::exceptions too, so their handlers have to stand before
    // the general one, or both would be answered with BRIDGE_FAILED.
    try {
        work();
        return BRIDGE_DONE;
    } catch (const NoPhoto &) {
        return BRIDGE_REFUSED;
    } catch (const NoGraphicsChip &) {
        return BRIDGE_NO_CHIP;
    } catch (const std::exception &error) {
        std::fprintf(stderr, "[BeautyDBG] %s\n", error.what());
        return BRIDGE_FAILED;
    }
}

ImageBuffer read(const uint8_t *file, int32_t length, int32_t max_side) {
    // Both callers have refused lengths below 1, so the cast can't make a huge size of a negative
    // one.
    std::optional<ImageBuffer> picture = decode_image({file, size_t(length)}, max_side);
    if (!picture) throw NoPhoto("no photo that can be read");
    // Without the move the pixels would be copied, since what an optional holds isn't moved out by
    // itself.
    return std::move(*picture);
}

std::vector<FaceLandmarks> find_faces(const ImageBuffer &picture) {
    const int side = search_side_of_photo(picture.width, picture.height);
    return largest_faces(
        detect_face_landmarks(picture.bytes.data(), picture.width, picture.height, size_t(picture.stride()), side));
}

// Weak strengths are as good as none.
float strength(float value) { return value > 0.01f ? std::min(value, 1.f) : 0; }
// Maps 0 to 1 onto -1 to 1 with rest at 0.5: 0.75 gives 0.5 and 0.2 gives -0.6, while 0.505 gives
// 0.01, which counts as 0.
float deviation(float value) {
    const float deviation = std::clamp(2 * (value - 0.5f), -1.f, 1.f);
    return std::abs(deviation) > 0.02f ? deviation : 0;
}

// The pointers are borrowed and have to last until the call returns. bridge_apply_beauty_gpu_v2()
// fills the fields by position, so a new order here must be followed there.
struct Request {
    const uint8_t *jpeg;
    int32_t length;
    float smooth, whiten, bright, face_slim, chin_slim, head_shrink, eye_scale;
    int32_t filter_id;
    float filter_intensity;
    const float *color_matrix;
    float grain;
    int32_t max_side;

    ChainSettings settings() const {
        ChainSettings settings{.smooth = strength(smooth),
                               .whiten = strength(whiten),
                               .bright = strength(bright),
                               .narrower = deviation(face_slim),
                               .narrower_chin = deviation(chin_slim),
                               .smaller = deviation(head_shrink),
                               .eyes = deviation(eye_scale),
                               .grain = strength(grain)};
        // The numbers are copied out of the caller's memory. Without a matrix `colours` stays
        // empty, and the chain puts in one that changes nothing.
        if (color_matrix) std::copy_n(color_matrix, 20, settings.colours.emplace().begin());
        return settings;
    }
};

Bytes retouched(const Request &request) {
    const std::scoped_lock turn(bridge().lock);
    // Decoding comes before the chip is opened, so bytes that are no photo are refused even on a
    // machine without a chip. Faces are then measured in this picture, after any shrinking, so
    // their pixels match those drawn.
    ImageBuffer picture = read(request.jpeg, request.length, request.max_side);
    Retoucher &retoucher = bridge().open();
    std::vector<FaceShape> faces;
    for (const FaceLandmarks &face : find_faces(picture))
        faces.push_back(shape_of(face, picture.width, picture.height));
    std::fprintf(stderr,
                 "[BeautyDBG] applyBeautyGPU: smooth=%.3f whiten=%.3f bright=%.3f faceSlim=%.3f chinSlim=%.3f "
                 "headShrink=%.3f eyeScale=%.3f filterId=%d filterIntensity=%.3f maxSide=%d faces=%zu\n",
                 request.smooth, request.whiten, request.bright, request.face_slim, request.chin_slim,
                 request.head_shrink, request.eye_scale, request.filter_id, request.filter_intensity, request.max_side,
                 faces.size());
    try {
        retoucher.retouch(picture, faces, request.settings());
    } catch (const GraphicsError &) {
        // The turn has ended by now, so the destructor can take one of its own. The lock is still
        // held, and the error goes on to answer().
        bridge().retoucher.reset();
        throw;
    }
    // The choice goes by the limit asked for, not by whether the photo was shrunk: a photo of 3000
    // pixels with a limit of 4000 gets 90 too.
    Bytes photo = encode_jpeg(picture, request.max_side > 0 ? 90 : 92);
    if (photo.empty()) throw std::runtime_error("the photo can't be written as a JPEG");
    return photo;
}

int32_t apply(const Request &request, uint8_t **out_jpeg, int32_t *out_length) {
    if (!request.jpeg || request.length < 1 || !out_jpeg || !out_length) return BRIDGE_REFUSED;
    *out_jpeg = nullptr;
    *out_length = 0;
    // The outputs are emptied first, so a refused matrix leaves the caller nothing to free. The
    // alpha row is checked as well, although it has no effect.
    if (const float *matrix = request.color_matrix) {
        if (!std::all_of(matrix, matrix + 20, [](float value) { return std::isfinite(value); })) return BRIDGE_REFUSED;
    }
    return answer([&] {
        // The photo is complete before an output is written. If anything up to the allocation
        // throws, the caller still finds null and 0.
        const Bytes photo = retouched(request);
        *out_jpeg = new uint8_t[photo.size()];
        std::ranges::copy(photo, *out_jpeg);
        *out_length = int32_t(photo.size());
    });
}

} // namespace

int32_t bridge_describe_chip(char *name, int32_t size) {
    if (!name || size < 1) return BRIDGE_REFUSED;
    *name = 0;
    return answer([&] {
        const std::scoped_lock turn(bridge().lock);
        // This may be the first use of the chip, and then opens it. A name longer than the buffer
        // is cut and still closed with a zero.
        std::snprintf(name, size_t(size), "%s", bridge().open().chip().c_str());
    });
}

int32_t bridge_apply_beauty_gpu_v2(const uint8_t *jpeg, int32_t length, float smooth, float whiten, float bright,
                                   float face_slim, float chin_slim, float head_shrink, float eye_scale,
                                   int32_t filter_id, float filter_intensity, const float *color_matrix, float grain,
                                   int32_t max_side, uint8_t **out_jpeg, int32_t *out_length) {
    return apply({jpeg, length, smooth, whiten, bright, face_slim, chin_slim, head_shrink, eye_scale, filter_id,
                  filter_intensity, color_matrix, grain, max_side},
                 out_jpeg, out_length);
}

int32_t bridge_apply_beauty_gpu_fast_v2(const uint8_t *jpeg, int32_t length, float smooth, float whiten, float bright,
                                        float face_slim, float chin_slim, float head_shrink, float eye_scale,
                                        int32_t filter_id, float filter_intensity, const float *color_matrix,
                                        float grain, int32_t max_side, uint8_t **out_jpeg, int32_t *out_length) {
    return bridge_apply_beauty_gpu_v2(jpeg, length, smooth, whiten, bright, face_slim, chin_slim, head_shrink,
                                      eye_scale, filter_id, filter_intensity, color_matrix, grain, max_side, out_jpeg,
                                      out_length);
}

int32_t bridge_apply_beauty_gpu(const uint8_t *jpeg, int32_t length, float smooth, float whiten, float bright,
                                float face_slim, float chin_slim, float eye_scale, int32_t filter_id,
                                float filter_intensity, uint8_t **out_jpeg, int32_t *out_length) {
    // A limit of 0 keeps the size of the photo.
    return bridge_apply_beauty_gpu_fast(jpeg, length, smooth, whiten, bright, face_slim, chin_slim, eye_scale,
                                        filter_id, filter_intensity, 0, out_jpeg, out_length);
}

int32_t bridge_apply_beauty_gpu_fast(const uint8_t *jpeg, int32_t length, float smooth, float whiten, float bright,
                                     float face_slim, float chin_slim, float eye_scale, int32_t filter_id,
                                     float filter_intensity, int32_t max_side, uint8_t **out_jpeg,
                                     int32_t *out_length) {
    // These callers can't ask for a smaller head, a matrix or grain. The neutral value for the
    // head is 0.5, which deviation() turns into 0; a 0 here would give -1.
    return bridge_apply_beauty_gpu_v2(jpeg, length, smooth, whiten, bright, face_slim, chin_slim, 0.5f, eye_scale,
                                      filter_id, filter_intensity, nullptr, 0, max_side, out_jpeg, out_length);
}

// Matches the new[] of bytes in apply(); null is fine. Records of landmarks are arrays of float
// and need their own function.
void bridge_free_buffer(uint8_t *buffer) { delete[] buffer; }

int32_t bridge_detect_face_landmarks(const uint8_t *jpeg, int32_t length, int32_t *out_count, float **out_record) {
    if (!jpeg || length < 1 || !out_count || !out_record) return BRIDGE_REFUSED;
    *out_count = 0;
    *out_record = nullptr;
    // The code from answer() is dropped, so a caller tells by the count whether there is a record.
    // The chip isn't opened for this.
    answer([&] { // what is no photo has no face
        const std::scoped_lock turn(bridge().lock);
        // Read at full size, as the record is in pixels of the photo itself.
        const ImageBuffer picture = read(jpeg, length, 0);
        const std::vector<FaceLandmarks> faces = find_faces(picture);
        if (faces.empty()) return;
        const std::array<float, 10> record = landmark_record(faces.front(), picture.width, picture.height);
        *out_record = new float[record.size()];
        std::ranges::copy(record, *out_record);
        *out_count = 1;
    });
    return BRIDGE_DONE;
}

void bridge_free_face_landmarks(float *record) { delete[] record; }
