#pragma once

#include <cstdint>

// libwirecam: a Canon camera on the USB cable for programs in any language, one call for each step. Results are 0 for
// success and -1 for a failure, where nothing else is said; bridge_usb_get_last_error() tells why. What it does stands
// on standard error. Any thread.
extern "C" {

int32_t bridge_usb_init();
void bridge_usb_shutdown(); // closes what is open

// [{"vid":1193,"pid":13041,"model":"Canon EOS","version":""}], to be freed with bridge_usb_free().
int32_t bridge_usb_list_cameras(char **json, int32_t *count);

// The handle of the camera, 0 to 3. Nobody else can use it until it is closed.
int32_t bridge_usb_open(uint16_t vendor_id, uint16_t product_id);
void bridge_usb_close(int32_t handle);

// One transfer out, one in. The caller puts the PTP containers together.
int32_t bridge_usb_send_ptp(int32_t handle, const uint8_t *out, int32_t out_size, uint8_t *in, int32_t capacity,
                            int32_t *in_size);
// The same with a class request on the control pipe as the way out.
int32_t bridge_usb_send_ptp_ctrl(int32_t handle, const uint8_t *out, int32_t out_size, uint8_t *in, int32_t capacity,
                                 int32_t *in_size);

char *bridge_usb_get_last_error(); // a copy, to be freed
void bridge_usb_free(void *memory);

int32_t bridge_usb_ptp_probe(int32_t handle); // 0: a session is open; 1: it has to be opened, or the camera is silent
int32_t bridge_usb_open_session(int32_t handle, uint32_t session);
int32_t bridge_usb_close_session(int32_t handle);
int32_t bridge_usb_take_picture(int32_t handle, uint32_t parameter); // of InitiateCapture; 0 is every camera's default
int32_t bridge_usb_start_liveview(int32_t handle);
int32_t bridge_usb_stop_liveview(int32_t handle);
int32_t bridge_usb_pull_evf_frame(int32_t handle, uint8_t *buffer, int32_t capacity); // the size of the JPEG
}
