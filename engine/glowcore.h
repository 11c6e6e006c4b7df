#pragma once

#include <stddef.h>
#include <stdint.h>

// libglowcore: retouches photos. A program loads the library at run time and calls these functions from its worker
// threads; they never throw. Every buffer handed out is released with beauty_free_buffer().

#ifdef __cplusplus
extern "C" {
#endif

#define GLOWCORE_API __attribute__((visibility("default")))

typedef struct BeautyEngineConfig {
    int32_t preview_max_side; // 1 to 8192, 0 for 1280
    int32_t capture_max_side; // 1 to 8192, 0 for 4096
    int32_t flags;            // kept, without effect
    int32_t reserved;
    int32_t face_reuse_limit; // how many live frames in a row may use the last faces: 0 to 30
    const char *resource_dir; // may be null; without effect
} BeautyEngineConfig;

// Strengths run from 0 (off) to 1. Signed controls are neutral at 0.5.
typedef struct BeautyParams {
    float smoothing;
    float smoothing_control1; // how much texture stays
    float whitening;
    float brightening;
    float rosiness;
    float tone_evening;
    float face_slim;          // signed, acts above 0.5
    float face_narrow;        // signed, acts above 0.5
    float lower_face;         // signed, acts above 0.5
    float eye_enlarge;        // signed, acts above 0.5
    float smoothing_control2; // how well edges are kept
    float sharpen;            // signed
    int32_t filter_preset;    // built-in look 1 to 9, 0 for none
    float filter_strength;    // of the built-in look or the colour matrix
    float shine_reduction;
    float brightness;       // signed
    float contrast;         // signed
    float saturation;       // signed
    float warmth;           // signed
    float color_matrix[20]; // rows red, green, blue, alpha; columns the same and an offset of 0 to 255
    float neck_slim;        // signed, acts above 0.5
    float live_preview;     // above 0.5: a live frame, whose faces may be reused
    float skin_detail;
    int32_t max_side; // longest side to work at, up to 8192; 0 for the context's own
} BeautyParams;

typedef struct BeautyResult {
    int32_t ok;
    int32_t face_count;
    int64_t elapsed_ms;
    char message[256]; // empty on success
} BeautyResult;

// Version and memory

GLOWCORE_API int32_t beauty_abi_version(void);
GLOWCORE_API int32_t beauty_params_size(void);
GLOWCORE_API int32_t beauty_result_size(void);
GLOWCORE_API const char *beauty_get_version(void);
GLOWCORE_API const char *beauty_get_last_error(void); // the latest failure of the calling thread
GLOWCORE_API void beauty_free_buffer(void *buffer);

// 1 when faces can be found. The first call loads the model, which takes about a second: a warm-up makes it.
GLOWCORE_API int32_t beauty_face_detection_ready(void);
// 5, and 2 more when bodies can be found.
GLOWCORE_API int32_t beauty_geometry_capabilities(void);

// Contexts. A handle is never 0 and never used again. Runs of all contexts take turns.

GLOWCORE_API uint64_t beauty_context_create(const BeautyEngineConfig *config); // 0 on failure
GLOWCORE_API int32_t beauty_context_destroy(uint64_t handle);

// Kept by the context until changed: under-eye, blemishes, smile lines, keep moles; 16 bytes.
GLOWCORE_API int32_t beauty_context_set_skin_details(uint64_t handle, const float *values, int32_t bytes);
// Eleven strengths: body 1 to 4 and 11 from 0 to 1, face 5 to 10 from -1 to 1. 44 bytes, or 40 without the last.
GLOWCORE_API int32_t beauty_context_set_geometry(uint64_t handle, const void *values, uint32_t bytes);
// What the latest run did.
GLOWCORE_API int32_t beauty_context_geometry_status(uint64_t handle, int32_t *bodies, int32_t *effects);
GLOWCORE_API int32_t beauty_context_body_counts(uint64_t handle, int32_t *bodies, int32_t *subjects);
GLOWCORE_API int32_t beauty_context_local_subjects(uint64_t handle);

// Retouching. 0 on success, otherwise -1 and a message in `result`. Pixels are blue, green, red, alpha.

GLOWCORE_API int32_t beauty_context_preview_process(uint64_t handle, const uint8_t *pixels, int32_t width,
                                                    int32_t height, int32_t stride, uint8_t **out_pixels,
                                                    int32_t *out_width, int32_t *out_height, const BeautyParams *params,
                                                    BeautyResult *result);
GLOWCORE_API int32_t beauty_context_preview_jpeg_process(uint64_t handle, const uint8_t *jpeg, int32_t jpeg_length,
                                                         uint8_t **out_pixels, int32_t *out_width, int32_t *out_height,
                                                         const BeautyParams *params, BeautyResult *result);
GLOWCORE_API int32_t beauty_context_capture_process(uint64_t handle, const uint8_t *jpeg, int32_t jpeg_length,
                                                    uint8_t **out_jpeg, int32_t *out_length, const BeautyParams *params,
                                                    BeautyResult *result);
// Retouches and applies a colour table with film look, with one decoding and one encoding. `descriptor` holds: table
// side N, shaper length K, strength, shaper minimum and maximum, domain minimum (3) and maximum (3), the nine film
// controls, N³ × 3 table values, K × 3 shaper values.
GLOWCORE_API int32_t beauty_context_capture_lut_process(uint64_t handle, const uint8_t *jpeg, int32_t jpeg_length,
                                                        uint8_t **out_jpeg, int32_t *out_length,
                                                        const BeautyParams *params, BeautyResult *result,
                                                        const float *descriptor, uint32_t count, int32_t quality);

// One engine without a handle, for older callers.

GLOWCORE_API int32_t glowcore_init(const BeautyEngineConfig *config);
GLOWCORE_API void glowcore_destroy(void);
GLOWCORE_API int32_t beauty_preview_process(const uint8_t *pixels, int32_t width, int32_t height, int32_t stride,
                                            uint8_t **out_pixels, int32_t *out_width, int32_t *out_height,
                                            const BeautyParams *params, BeautyResult *result);
GLOWCORE_API int32_t beauty_capture_process(const uint8_t *jpeg, int32_t jpeg_length, uint8_t **out_jpeg,
                                            int32_t *out_length, const BeautyParams *params, BeautyResult *result);

// Colour tables, at full size and without a context. 0 on success; -1 arguments, -2 domain, -3 not decodable, -4 empty,
// -5 encoding, -6 memory, -7 film controls, -8 anything else. Film controls: grain amount, grain size, glow strength,
// threshold, red, green, blue, monochrome; with the second version vignette as well.

GLOWCORE_API int32_t beauty_apply_color_lut_jpeg(const uint8_t *jpeg, int32_t jpeg_length, const float *table,
                                                 int32_t table_side, const float *domain_min, const float *domain_max,
                                                 float shaper_min, float shaper_max, float strength,
                                                 const float *shaper, int32_t shaper_length, int32_t quality,
                                                 uint8_t **out_jpeg, int32_t *out_length);
GLOWCORE_API int32_t beauty_apply_film_lut_jpeg(const uint8_t *jpeg, int32_t jpeg_length, const float *table,
                                                int32_t table_side, const float *domain_min, const float *domain_max,
                                                float shaper_min, float shaper_max, float strength, const float *shaper,
                                                int32_t shaper_length, const float *film_controls, int32_t quality,
                                                uint8_t **out_jpeg, int32_t *out_length);
GLOWCORE_API int32_t beauty_apply_film_lut_v2_jpeg(const uint8_t *jpeg, int32_t jpeg_length, const float *table,
                                                   int32_t table_side, const float *domain_min, const float *domain_max,
                                                   float shaper_min, float shaper_max, float strength,
                                                   const float *shaper, int32_t shaper_length,
                                                   const float *film_controls, int32_t quality, uint8_t **out_jpeg,
                                                   int32_t *out_length);

// Around the camera

// 0 on success; -1 arguments, -2 not decodable, -3 empty, -4 encoding, -5 memory. `max_side` 0 means 2400.
GLOWCORE_API int32_t beauty_scale_jpeg(const uint8_t *jpeg, int32_t jpeg_length, int32_t mirror, int32_t max_side,
                                       uint8_t **out_jpeg, int32_t *out_length);
// Writes left, top, width and height of up to `max_faces` faces as parts of the picture and returns their number; -1
// arguments, -2 not decodable, -3 anything else.
GLOWCORE_API int32_t beauty_detect_metering_faces(const uint8_t *jpeg, int32_t jpeg_length, float *rectangles,
                                                  int32_t max_faces);

// Printing

// 0 when a printer's profile can be used; -1 arguments, -2 not a usable profile, -3 no sRGB, -4 no transform.
GLOWCORE_API int32_t print_icc_validate(const uint8_t *profile, uint32_t length);
// Changes red, green, blue, alpha pixels in place. Without a source profile they count as sRGB. 0 on success; -1
// arguments, -2 destination, -3 source, -4 no transform.
GLOWCORE_API int32_t print_icc_transform(uint8_t *pixels, uint32_t pixel_count, const uint8_t *source,
                                         uint32_t source_length, const uint8_t *destination,
                                         uint32_t destination_length, uint32_t intent);

#ifdef __cplusplus
}
static_assert(sizeof(BeautyEngineConfig) == 32 && offsetof(BeautyEngineConfig, resource_dir) == 24);
static_assert(sizeof(BeautyParams) == 172 && offsetof(BeautyParams, filter_preset) == 48 &&
              offsetof(BeautyParams, color_matrix) == 76 && offsetof(BeautyParams, max_side) == 168);
static_assert(sizeof(BeautyResult) == 272 && offsetof(BeautyResult, message) == 16);
#endif
