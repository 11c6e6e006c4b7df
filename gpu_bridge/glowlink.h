#pragma once

#include <stdint.h>

// libglowlink: retouches photos on the graphics chip. A program loads the library at run time and calls these functions
// from any thread; they take turns and never throw.

#ifdef __cplusplus
extern "C" {
#endif

#define GLOWLINK_API __attribute__((visibility("default")))

// What most functions answer. A photo is handed out with BRIDGE_DONE only.
enum {
    BRIDGE_DONE = 0,
    BRIDGE_REFUSED = -1, // an argument is missing, or the bytes are no photo
    BRIDGE_NO_CHIP = -2, // none that may be used; BOOTH_GPU=software allows drawing without one
    BRIDGE_FAILED = -3,  // the chip could not draw the photo
};

// Writes the name of the chip that draws, cut to `size` bytes with the closing zero.
GLOWLINK_API int32_t bridge_describe_chip(char *name, int32_t size);

// Retouches a photo and gives it back as a JPEG, for bridge_free_buffer(). Strengths of smoothing, whitening and
// brightening run from 0 to 1, those of shape are neutral at 0.5. The colour matrix has four rows (red, green, blue,
// alpha) of five (the same and an offset of 0 to 255) or is null; photos are opaque, so its last row has no effect. Of
// a longer side above `max_side` the photo is shrunk first; 0 keeps its size. The filter is only written to the log.
GLOWLINK_API int32_t bridge_apply_beauty_gpu_v2(const uint8_t *jpeg, int32_t length, float smooth, float whiten,
                                                float bright, float face_slim, float chin_slim, float head_shrink,
                                                float eye_scale, int32_t filter_id, float filter_intensity,
                                                const float *color_matrix, float grain, int32_t max_side,
                                                uint8_t **out_jpeg, int32_t *out_length);
GLOWLINK_API int32_t bridge_apply_beauty_gpu_fast_v2(const uint8_t *jpeg, int32_t length, float smooth, float whiten,
                                                     float bright, float face_slim, float chin_slim, float head_shrink,
                                                     float eye_scale, int32_t filter_id, float filter_intensity,
                                                     const float *color_matrix, float grain, int32_t max_side,
                                                     uint8_t **out_jpeg, int32_t *out_length);
// For older callers.
GLOWLINK_API int32_t bridge_apply_beauty_gpu(const uint8_t *jpeg, int32_t length, float smooth, float whiten,
                                             float bright, float face_slim, float chin_slim, float eye_scale,
                                             int32_t filter_id, float filter_intensity, uint8_t **out_jpeg,
                                             int32_t *out_length);
GLOWLINK_API int32_t bridge_apply_beauty_gpu_fast(const uint8_t *jpeg, int32_t length, float smooth, float whiten,
                                                  float bright, float face_slim, float chin_slim, float eye_scale,
                                                  int32_t filter_id, float filter_intensity, int32_t max_side,
                                                  uint8_t **out_jpeg, int32_t *out_length);
GLOWLINK_API void bridge_free_buffer(uint8_t *buffer);

// The largest face as ten floats in pixels, counted from the bottom left: centre, width and height, then the left
// cheek, the right cheek and the chin. `out_count` is 1 or 0; without a face there is no record.
GLOWLINK_API int32_t bridge_detect_face_landmarks(const uint8_t *jpeg, int32_t length, int32_t *out_count,
                                                  float **out_record);
GLOWLINK_API void bridge_free_face_landmarks(float *record);

#ifdef __cplusplus
}
#endif
