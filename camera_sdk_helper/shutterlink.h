#pragma once

#include <stdint.h>

// libshutterlink: Canon cameras through the maker's own SDK, in the process that loads it; the program shutterhost
// offers the same over its standard streams. Any thread may call. Unless said otherwise functions return 0, or another
// number with a text in bridge_get_last_error(): 1 when the SDK isn't initialised, 2 without an open session at that
// index, -2 when the SDK was busy with another call or didn't answer this one in time. Then nobody knows whether the
// camera still does what was asked.

#ifdef __cplusplus
extern "C" {
#endif

#define SHUTTERLINK_API __attribute__((visibility("default")))

struct CameraInfoFFI {
    int32_t index; // for the functions below, until the next list
    int32_t portType;
    int32_t batteryLevel;            // or -1
    char *model, *serial, *firmware; // the last two may be null
    int32_t storageFreeMB, storageTotalMB;
};
struct EvfFrame { // a JPEG, or null when there is none for now
    uint8_t *data;
    int32_t size;
    int32_t unused[3];
};
struct CapturedImage { // a JPEG
    uint8_t *data;
    int32_t size;
    int32_t unused[3];
};
struct PropertyDescFFI {
    int32_t count;
    int32_t values[]; // there is room for `max_count` - 1
};

// The SDK is the file that QINGLAN_EDSDK_PATH names, or Frameworks/EDSDK.framework/EDSDK beside the program or up to
// three folders above it. 1: there is none that works; 2: it is initialised already.
SHUTTERLINK_API int32_t bridge_edsdk_init(void);
SHUTTERLINK_API void bridge_edsdk_shutdown(void);
SHUTTERLINK_API int32_t bridge_edsdk_reinit(void); // forgets all sessions, the SDK stays

SHUTTERLINK_API int32_t bridge_list_cameras(struct CameraInfoFFI **cameras, int32_t *count);
SHUTTERLINK_API void bridge_free_cameras(struct CameraInfoFFI *cameras, int32_t count);

SHUTTERLINK_API int32_t bridge_open_session(int32_t index);
SHUTTERLINK_API int32_t bridge_configure_capture(int32_t index, int32_t save_to); // 2: computer, else card as well
SHUTTERLINK_API void bridge_close_session(int32_t index);

// After a start that failed the next one is refused for 5 s: -6.
SHUTTERLINK_API int32_t bridge_start_liveview(int32_t index);
SHUTTERLINK_API void bridge_stop_liveview(int32_t index);
SHUTTERLINK_API int32_t bridge_download_evf_frame(int32_t index, struct EvfFrame *frame);
SHUTTERLINK_API void bridge_free_evf_frame(struct EvfFrame *frame);

// Focuses and keeps the shutter button half pressed, for the next picture.
SHUTTERLINK_API int32_t bridge_prefocus(int32_t index);
// Presses the shutter once, and ends live view. The photo is fetched with the next function, which waits for it.
SHUTTERLINK_API int32_t bridge_take_picture(int32_t index);
SHUTTERLINK_API int32_t bridge_download_image(int32_t index, struct CapturedImage *image);
SHUTTERLINK_API void bridge_free_image(struct CapturedImage *image);

SHUTTERLINK_API int32_t bridge_set_property(int32_t index, uint32_t property, int32_t value);
SHUTTERLINK_API int32_t bridge_get_property(int32_t index, uint32_t property, int32_t *value);
// The values that the camera offers; none when it doesn't tell.
SHUTTERLINK_API int32_t bridge_get_property_desc(int32_t index, uint32_t property, struct PropertyDescFFI *values,
                                                 int32_t max_count);

// Of any thread's latest failure. The text is this thread's own until it asks again.
SHUTTERLINK_API const char *bridge_get_last_error(void);

// What the SDK calls when something happens at the camera. `item` is a reference of the SDK, `camera` the one of whose
// session it comes.
SHUTTERLINK_API uint32_t eds_object_event_callback(uint32_t event, void *item, void *camera);
SHUTTERLINK_API uint32_t eds_property_event_callback(uint32_t event, uint32_t property, uint32_t parameter, void *);
SHUTTERLINK_API uint32_t eds_state_event_callback(uint32_t event, uint32_t parameter, void *);

#ifdef __cplusplus
}
#endif
