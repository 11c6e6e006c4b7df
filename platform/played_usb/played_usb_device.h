#pragma once

#include "platform/played_usb/usb_description.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <span>

#pragma push_macro("signals")
#undef signals // Qt's keyword is a name in GLib
#include <umockdev.h>
#pragma pop_macro("signals")

// A USB device of any kind, played by this program as the kernel shows real ones to libusb: transfers that wait for
// packets, halted endpoints, interfaces that one program holds. Several can be plugged in at once. The program must
// have been started with `umockdev-wrapper`; its children that were see the devices as well, such as `gphoto2`. Plug in
// the first one before libusb or udev are used: from then on they see this bus instead of the machine's.
//
//     PlayedUsbDevice printer({.vendor = 0x1452, .product = 0x8B01, .interfaces = {{7, 1, 2, {{0x01}, {0x82}}}}});
//     printer.received = [&](uint8_t endpoint, const PlayedUsbDevice::Bytes &command) {
//         if (asksForPaper(command)) printer.send(0x82, paperLeft);
//     };
//     … libusb finds it at bus `printer.bus`, address `printer.address`
//
// The functions are called on another thread, one at a time; all members may be called from there and from any thread.
class PlayedUsbDevice {
public:
    using Bytes = std::vector<uint8_t>;
    struct Request { // over the control pipe
        uint8_t type, code;
        uint16_t value, index;
        uint16_t length;
    };

    // With a known one, the address is given back as it is; 0 chooses a free one.
    explicit PlayedUsbDevice(UsbDescription description, uint8_t address = 0);
    virtual ~PlayedUsbDevice(); // it is unplugged

    const uint8_t bus = 1;
    const uint8_t address;

    std::function<void(uint8_t endpoint, const Bytes &bytes)> received; // what the computer sends
    // The answer to a request of the device's class or maker; nothing: it refuses. `data` is what came with it.
    std::function<std::optional<Bytes>(const Request &request, const Bytes &data)> asked;

    // Waits at the endpoint until the computer reads. What fills its last packet may end with an empty one.
    void send(uint8_t endpoint, const Bytes &bytes, bool endsWithEmptyPacket = true);

    std::string trace(); // since the last call: claims, releases, halts cleared, control requests, in their order
    int claims();        // in force now

    bool heldByAnother = false;
    bool heldByKernel = false; // by a driver such as usblp, which lets go when it is asked to, until it is asked back
    bool halted = false;       // the next transfers fail until the halt is cleared
    bool unplugged = false;
    bool busy = false; // takes no bytes until it is reset
    void set(bool PlayedUsbDevice::*state, bool value = true);

    // Unplugged, and no longer listed. A program that has it open dies when this object goes, and until then is told
    // that the device has gone.
    void leaveBus();

private:
    struct Transfer;
    static gboolean handle(UMockdevIoctlBase *, UMockdevIoctlClient *client, gpointer self);
    static void cleanUpBehind(UMockdevIoctlBase *, UMockdevIoctlClient *client, gpointer self);
    int answer(unsigned long request, UMockdevIoctlData *argument); // 0 or an errno
    int claim(unsigned interface);
    int submit(UMockdevIoctlData *urb);
    void control(Transfer &transfer);
    int reap(UMockdevIoctlData *argument);
    void serve();
    bool fill(Transfer &transfer);

    const UsbDescription description_;
    std::recursive_mutex mutex_;
    std::deque<Transfer> transfers_;
    std::map<uint8_t, std::deque<Bytes>> packets_; // by endpoint
    std::string trace_;
    UMockdevIoctlClient *program_ = nullptr; // the one that is served now
    std::map<UMockdevIoctlClient *, int> claims_;
    bool letGo_ = false; // by the kernel's driver
    bool hasLeft_ = false;
    std::shared_ptr<UMockdevTestbed> bed_;
    UMockdevIoctlBase *kernel_ = nullptr;
};

// A camera as PTP sees it: it also answers what a stuck transaction is cancelled with.
class PlayedUsbCamera : public PlayedUsbDevice {
public:
    explicit PlayedUsbCamera(uint16_t vendor = 0x04A9, uint16_t product = 0x32F1, const std::string &serial = "1",
                             uint8_t address = 0);

    static constexpr uint8_t pictures = 0x81, commands = 0x02, events = 0x83;
};
