/*
 * Drives played devices through libusb, as a program with real ones would. Devices are made before
 * the libusb context, which open() creates at its first use and the fixture closes after the test
 * body. Handles are closed before the devices they belong to go out of scope.
 */
#include "platform/played_usb/played_usb_device.h"

#include <gtest/gtest.h>
#include <libusb.h>

namespace {

using Bytes = PlayedUsbDevice::Bytes;

class Usb : public testing::Test {
protected:
    ~Usb() override { libusb_exit(context_); }

    // As any program would find and open it.
    libusb_device_handle *open(uint16_t vendor, uint16_t product) {
        // Created here and not in a constructor, so that the played bus is in place before libusb
        // looks for devices. The second call reuses the context.
        if (!context_) libusb_init(&context_);
        libusb_device_handle *handle = libusb_open_device_with_vid_pid(context_, vendor, product);
        EXPECT_TRUE(handle);
        EXPECT_EQ(libusb_claim_interface(handle, 0), 0);
        return handle;
    }
    static Bytes read(libusb_device_handle *handle, uint8_t endpoint, unsigned patience = 5000) {
        // Room for more than any answer in these tests, so a transfer ends with a short packet and
        // is then cut to what came. Errors are not reported: a timeout without data gives empty
        // bytes.
        Bytes bytes(4096);
        int count = 0;
        const auto transfer = endpoint == PlayedUsbCamera::events ? libusb_interrupt_transfer : libusb_bulk_transfer;
        transfer(handle, endpoint, bytes.data(), int(bytes.size()), &count, patience);
        bytes.resize(size_t(count));
        return bytes;
    }
    // Takes the bytes by value because libusb wants a pointer to changeable ones, even for output.
    static int write(libusb_device_handle *handle, uint8_t endpoint, Bytes bytes, unsigned patience) {
        int count = 0;
        return libusb_bulk_transfer(handle, endpoint, bytes.data(), int(bytes.size()), &count, patience);
    }

    libusb_context *context_ = nullptr;
};

} // namespace

TEST_F(Usb, HasDevicesOfAnyKindBesideEachOther) {
    PlayedUsbDevice printer({.vendor = 0x1452,
                             .product = 0x8B01,
                             .maker = "Dai Nippon",
                             .model = "DS620",
                             .serial = "DS6A",
                             .interfaces = {{7, 1, 2, {{0x01}, {0x82}}}}});
    // The answer is queued while the command is being served and waits at 0x82 until the test
    // reads it.
    printer.received = [&](uint8_t, const Bytes &command) { printer.send(0x82, {command.rbegin(), command.rend()}); };
    PlayedUsbCamera camera(0x054C, 0x0D34);

    libusb_device_handle *toPrinter = open(0x1452, 0x8B01), *toCamera = open(0x054C, 0x0D34);
    unsigned char serial[32];
    libusb_device_descriptor about{};
    libusb_get_device_descriptor(libusb_get_device(toPrinter), &about);
    // The result is the count of letters, 4 for DS6A.
    ASSERT_EQ(libusb_get_string_descriptor_ascii(toPrinter, about.iSerialNumber, serial, sizeof serial), 4);
    EXPECT_STREQ(reinterpret_cast<char *>(serial), "DS6A");

    EXPECT_EQ(write(toPrinter, 0x01, {1, 2, 3}, 5000), 0);
    EXPECT_EQ(read(toPrinter, 0x82), (Bytes{3, 2, 1}));

    // Each endpoint has its own queue: an event waits while a picture is read.
    camera.send(PlayedUsbCamera::events, {7});
    // The event was sent first, yet the picture is read first and comes out whole.
    camera.send(PlayedUsbCamera::pictures, Bytes(600, 5));
    EXPECT_EQ(read(toCamera, PlayedUsbCamera::pictures), Bytes(600, 5));
    EXPECT_EQ(read(toCamera, PlayedUsbCamera::events), Bytes{7});

    printer.set(&PlayedUsbDevice::busy);
    // A busy printer leaves the transfer open, so libusb gives up after 30 milliseconds.
    EXPECT_EQ(write(toPrinter, 0x01, {4}, 30), LIBUSB_ERROR_TIMEOUT);
    camera.set(&PlayedUsbDevice::unplugged);
    // The camera is still listed and its handle open, but new transfers are refused with ENODEV.
    EXPECT_EQ(write(toCamera, 0x02, {4}, 5000), LIBUSB_ERROR_NO_DEVICE);
    libusb_close(toCamera);
    libusb_close(toPrinter);
}

TEST_F(Usb, ForgetsDevicesThatHaveGone) {
    { const PlayedUsbCamera camera; }
    const PlayedUsbCamera other(0x054C, 0x0D34);
    libusb_init(&context_);
    libusb_device **devices = nullptr;
    // The first camera was gone before the context was made, so the one entry is the other camera.
    EXPECT_EQ(libusb_get_device_list(context_, &devices), 1);
    libusb_free_device_list(devices, 1);
}
