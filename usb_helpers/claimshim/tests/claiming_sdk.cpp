#include <libusb.h>

// Takes the first device on the bus and gives it back. What libusb says to that.
extern "C" int take_camera() {
    libusb_context *context = nullptr;
    libusb_device **devices = nullptr;
    libusb_device_handle *handle = nullptr;
    int result = libusb_init(&context);
    if (result == 0) result = libusb_get_device_list(context, &devices) > 0 ? 0 : LIBUSB_ERROR_NO_DEVICE;
    if (result == 0) result = libusb_open(devices[0], &handle);
    if (result == 0) result = libusb_claim_interface(handle, 0);
    if (handle) libusb_close(handle);
    if (devices) libusb_free_device_list(devices, 1);
    libusb_exit(context);
    return result;
}
