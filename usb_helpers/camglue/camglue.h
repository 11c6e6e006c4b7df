#pragma once

#include <stddef.h>
#include <stdint.h>

// libcamglue: any camera that libgphoto2 knows, through a few functions. One camera is open at a time; any thread may
// call. Unless said otherwise they return 0, or -1 with a text in gp2_last_error().

#ifdef __cplusplus
extern "C" {
#endif

#define CAMGLUE_API __attribute__((visibility("default")))

// Where libgphoto2 finds the drivers of cameras and of ports, if not at their usual place. Comes before anything else.
CAMGLUE_API int32_t gp2_set_paths(const char *camera_drivers, const char *port_drivers);
CAMGLUE_API int32_t gp2_init(void);

// Lists the cameras, at most `most` of them if that is above 0, and returns their number. For each one `text` gets its
// name, the byte 0x1F, its port and a line feed, as far as there is room.
CAMGLUE_API int32_t gp2_detect(int32_t most, char *text, int32_t text_size, int32_t *count);
CAMGLUE_API int32_t gp2_camera_open(int32_t index); // in the last list
CAMGLUE_API void gp2_close(void);                   // forgets the list as well

// What they give is released with gp2_free_buffer(). There may be no preview: then it is null.
CAMGLUE_API int32_t gp2_capture_preview(void **data, size_t *size);
CAMGLUE_API int32_t gp2_capture(void **data, size_t *size); // the photo leaves the camera's card once it is here
CAMGLUE_API void gp2_free_buffer(void *data);

CAMGLUE_API int32_t gp2_get_config(const char *name, char *text, int32_t text_size);
CAMGLUE_API int32_t gp2_set_config(const char *name, const char *value);

CAMGLUE_API const char *gp2_last_error(void); // until the next failure, of any thread

#ifdef __cplusplus
}
#endif
