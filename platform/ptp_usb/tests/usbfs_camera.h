/*
 * Plays the kernel's side of usbfs through umockdev, so that libusb talks to a camera scripted by
 * the test. Its ioctls arrive in `handle`, and `answer` sorts them: `submit` finishes a transfer
 * at once or leaves it waiting, `feed` pours the packets queued by `send` into waiting transfers,
 * and `reap` hands finished ones back. One mutex guards the queues, the trace and the flags, as
 * the test and the thread that serves ioctls both use them; so a test changes flags through `set`.
 */
#pragma once

#include "platform/ptp_usb/ptp_container.h"

#include <algorithm>
#include <cerrno>
#include <cstddef>
#include <cstring>
#include <deque>
#include <functional>
#include <linux/usbdevice_fs.h>
#include <mutex>
#include <stdexcept>
#include <string>
#include <sys/ioctl.h>
#include <umockdev.h>
#include <utility>

namespace usbfs {

constexpr const char *node = "/dev/bus/usb/001/009";

// Device, configuration, the still-image interface and its three endpoints.
constexpr const char *descriptors = "1201000200000040A904F132000101020301"
                                    "09022700010100C001"
                                    "090400000306010100"
                                    "07058102000200"
                                    "07050202000200"
                                    "0705830308000A";

// The device in umockdev's format. Bus and device number appear in the node's name and in the
// attributes, and must agree with `node`, `bus` and `address`, or the camera is not found where
// the test looks for it.
inline const std::string description = std::string("P: /devices/usb1/1-1\nN: bus/usb/001/009=") + descriptors +
                                       "\nE: DEVNAME=" + node +
                                       "\nE: DEVTYPE=usb_device\nE: SUBSYSTEM=usb\nA: busnum=1\\n\nA: devnum=9\\n\n"
                                       "A: idVendor=04a9\\n\nA: idProduct=32f1\\n\nA: speed=480\\n\n"
                                       "A: bConfigurationValue=1\\n\nH: descriptors=" +
                                       descriptors + "\n\n";

// An empty packet has nothing to copy, so size 0 does nothing.
inline void write(UMockdevIoctlData *data, size_t offset, const void *bytes, size_t size) {
    if (size) umockdev_ioctl_data_update(data, offset, static_cast<guint8 *>(const_cast<void *>(bytes)), gint(size));
}

// Fetches the value that the ioctl's pointer argument points to. `T` must be trivially copyable,
// since it is filled byte by byte.
template <class T>
T valueAt(UMockdevIoctlData *argument) {
    T value{};
    UMockdevIoctlData *data = umockdev_ioctl_data_resolve(argument, 0, sizeof value, nullptr);
    std::memcpy(&value, data->data, sizeof value);
    g_object_unref(data);
    return value;
}

} // namespace usbfs

// A camera on a USB bus of its own, as the kernel shows it to libusb: transfers that wait for packets, halted
// endpoints, an interface that one program holds. What it says is up to the test.
class UsbfsCamera {
public:
    static constexpr uint8_t bus = 1, address = 9;
    // A packet shorter than this ends a transfer.
    static constexpr size_t packetSize = 512;

    UsbfsCamera();
    ~UsbfsCamera();

    // Called on another thread for what the computer sends over the bulk pipe.
    std::function<void(const PtpBytes &)> received;
    void send(const PtpBytes &bytes, bool endsWithEmptyPacket = true); // from any thread

    // Claims, releases, halts cleared and control requests, in their order.
    std::string trace();
    int claims(); // in force now
    void set(bool UsbfsCamera::*state, bool value = true);

    bool heldByAnother = false;
    bool halted = false; // the next transfers fail until the halt is cleared
    bool unplugged = false;
    bool busy = false; // takes no bytes

private:
    // One submitted URB with its data buffer. `held` counts the bytes moved so far; `done` means
    // finished but not yet reaped.
    struct Transfer {
        UMockdevIoctlData *urb, *buffer;
        size_t held = 0;
        bool done = false;
    };
    static gboolean handle(UMockdevIoctlBase *, UMockdevIoctlClient *client, gpointer self);
    int answer(unsigned long request, UMockdevIoctlData *argument); // 0 or an errno
    int submit(UMockdevIoctlData *urb);
    int reap(UMockdevIoctlData *argument);
    void feed();
    static usbdevfs_urb read(const Transfer &transfer);
    static void finish(Transfer &transfer, int status);

    // Recursive because `submit` calls `received` with the lock held, and `received` usually calls
    // `send`, which locks again.
    std::recursive_mutex mutex_;
    // In the order of submission, on which `feed` relies.
    std::deque<Transfer> transfers_;
    std::deque<PtpBytes> packets_;
    std::string trace_;
    int claims_ = 0;
    UMockdevTestbed *bed_ = umockdev_testbed_new();
    UMockdevIoctlBase *kernel_ = umockdev_ioctl_base_new();
};

inline UsbfsCamera::UsbfsCamera() {
    GError *error = nullptr;
    // Connected before the node is attached, so that the first ioctl already finds its handler.
    g_signal_connect(kernel_, "handle-ioctl", G_CALLBACK(handle), this);
    if (!umockdev_testbed_add_from_string(bed_, usbfs::description.c_str(), &error) ||
        !umockdev_testbed_attach_ioctl(bed_, usbfs::node, kernel_, &error))
        throw std::runtime_error(error->message);
}

inline UsbfsCamera::~UsbfsCamera() {
    // Detached first, so that no ioctl reaches the handler while the objects go away.
    umockdev_testbed_detach_ioctl(bed_, usbfs::node, nullptr);
    g_object_unref(kernel_);
    g_object_unref(bed_);
}

inline void UsbfsCamera::send(const PtpBytes &bytes, bool endsWithEmptyPacket) {
    const std::lock_guard lock(mutex_);
    for (size_t start = 0; start < bytes.size(); start += packetSize)
        packets_.emplace_back(bytes.begin() + ptrdiff_t(start),
                              bytes.begin() + ptrdiff_t(std::min(start + packetSize, bytes.size())));
    // 1024 bytes make two full packets and then an empty one, unless the caller leaves the end
    // open. 700 bytes make 512 and 188, and the short packet ends them by itself.
    if (endsWithEmptyPacket && bytes.size() % packetSize == 0) packets_.emplace_back();
}

inline std::string UsbfsCamera::trace() {
    const std::lock_guard lock(mutex_);
    // Reading empties the trace, so each look shows only what is new.
    return std::exchange(trace_, {});
}

inline int UsbfsCamera::claims() {
    const std::lock_guard lock(mutex_);
    return claims_;
}

inline void UsbfsCamera::set(bool UsbfsCamera::*state, bool value) {
    const std::lock_guard lock(mutex_);
    this->*state = value;
}

inline gboolean UsbfsCamera::handle(UMockdevIoctlBase *, UMockdevIoctlClient *client, gpointer self) {
    auto &camera = *static_cast<UsbfsCamera *>(self);
    const std::lock_guard lock(camera.mutex_);
    const int problem = camera.answer(umockdev_ioctl_client_get_request(client), umockdev_ioctl_client_get_arg(client));
    // As the system call does it: -1 with the errno, or 0.
    umockdev_ioctl_client_complete(client, problem ? -1 : 0, problem);
    return TRUE;
}

inline int UsbfsCamera::answer(unsigned long request, UMockdevIoctlData *argument) {
    // Comes before the check for unplugged, because transfers that finished earlier can still be
    // collected after the camera is gone.
    if (request == USBDEVFS_REAPURBNDELAY) return reap(argument);
    if (unplugged) return ENODEV;
    switch (request) {
    case USBDEVFS_GET_CAPABILITIES: {
        const uint32_t modern = USBDEVFS_CAP_ZERO_PACKET | USBDEVFS_CAP_NO_PACKET_SIZE_LIM |
                                USBDEVFS_CAP_BULK_SCATTER_GATHER | USBDEVFS_CAP_REAP_AFTER_DISCONNECT;
        UMockdevIoctlData *data = umockdev_ioctl_data_resolve(argument, 0, sizeof modern, nullptr);
        usbfs::write(data, 0, &modern, sizeof modern);
        g_object_unref(data);
        return 0;
    }
    // libusb claims in this way when auto-detach is on. A plain claim is not handled here and ends
    // in ENOTTY.
    case USBDEVFS_DISCONNECT_CLAIM:
        if (heldByAnother) return EBUSY;
        ++claims_;
        trace_ += "claim " + std::to_string(usbfs::valueAt<usbdevfs_disconnect_claim>(argument).interface) + "; ";
        return 0;
    case USBDEVFS_RELEASEINTERFACE:
        --claims_;
        trace_ += "release " + std::to_string(usbfs::valueAt<unsigned>(argument)) + "; ";
        return 0;
    case USBDEVFS_CLEAR_HALT:
        // One flag serves all endpoints, so clearing either of them ends the halt.
        halted = false;
        trace_ += "clear " + std::to_string(usbfs::valueAt<unsigned>(argument)) + "; ";
        return 0;
    case USBDEVFS_SUBMITURB:
        return submit(umockdev_ioctl_data_resolve(argument, 0, sizeof(usbdevfs_urb), nullptr));
    case USBDEVFS_DISCARDURB:
        feed(); // what has come is not lost, however late the program was to look
        // libusb discards a transfer when its limit is over. The argument is the URB's address in
        // the program, which finds the transfer; one that is already done gives EINVAL and keeps
        // its result.
        for (Transfer &transfer : transfers_)
            if (!transfer.done && transfer.urb->client_addr == *reinterpret_cast<gulong *>(argument->data))
                return finish(transfer, -ENOENT), 0;
        return EINVAL;
    default:
        return ENOTTY;
    }
}

inline usbdevfs_urb UsbfsCamera::read(const Transfer &transfer) {
    usbdevfs_urb urb;
    std::memcpy(&urb, transfer.urb->data, sizeof urb);
    return urb;
}

inline void UsbfsCamera::finish(Transfer &transfer, int status) {
    const int held = int(transfer.held);
    usbfs::write(transfer.urb, offsetof(usbdevfs_urb, status), &status, sizeof status);
    // Written for failures too: a transfer discarded after 1024 bytes reports -ENOENT and 1024, so
    // the program still learns what had come.
    usbfs::write(transfer.urb, offsetof(usbdevfs_urb, actual_length), &held, sizeof held);
    transfer.done = true;
}

inline int UsbfsCamera::submit(UMockdevIoctlData *data) {
    usbdevfs_urb urb;
    std::memcpy(&urb, data->data, sizeof urb);
    Transfer transfer{
        data, umockdev_ioctl_data_resolve(data, offsetof(usbdevfs_urb, buffer), size_t(urb.buffer_length), nullptr)};
    const uint8_t *bytes = transfer.buffer->data;
    // Tested before `halted`, so control requests work during a halt. The buffer starts with the 8
    // setup bytes: the top bit of byte 0 means towards the computer, and byte 1 is the request.
    if (urb.type == USBDEVFS_URB_TYPE_CONTROL) {
        trace_ += "request " + std::to_string(bytes[1]) + "; ";
        // Length 4, then the code 0x2001, little endian. It goes behind the setup bytes, which do
        // not count as moved.
        const PtpBytes status{4, 0, 0x01, 0x20};
        if (bytes[0] & 0x80) usbfs::write(transfer.buffer, 8, status.data(), status.size());
        transfer.held = bytes[0] & 0x80 ? status.size() : size_t(urb.buffer_length) - 8;
        finish(transfer, 0);
    } else if (halted) {
        finish(transfer, -EPIPE);
    } else if (!(urb.endpoint & 0x80) && !busy) {
        transfer.held = size_t(urb.buffer_length);
        finish(transfer, 0);
        if (received) received({bytes, bytes + urb.buffer_length});
    }
    transfers_.push_back(transfer);
    return 0;
}

// Packets go into the oldest transfer that waits, until one is short or there is no room.
inline void UsbfsCamera::feed() {
    // Transfers out are passed over. Those towards the computer share one queue of packets,
    // whatever their endpoint.
    for (Transfer &transfer : transfers_) {
        const usbdevfs_urb urb = read(transfer);
        while (!transfer.done && (urb.endpoint & 0x80) && !packets_.empty()) {
            const PtpBytes packet = packets_.front();
            packets_.pop_front();
            const size_t room = size_t(urb.buffer_length) - transfer.held;
            // With a buffer of 700, a first packet of 512 leaves room for 188, so a second full
            // one overflows. That packet is lost.
            if (packet.size() > room) {
                finish(transfer, -EOVERFLOW);
                break;
            }
            usbfs::write(transfer.buffer, transfer.held, packet.data(), packet.size());
            transfer.held += packet.size();
            // With a buffer of 1024 the second full packet equals the room and finishes the
            // transfer; an empty packet behind it waits for the next one.
            if (packet.size() < packetSize || packet.size() == room) finish(transfer, 0);
        }
    }
}

inline int UsbfsCamera::reap(UMockdevIoctlData *argument) {
    feed();
    // The oldest finished transfer, which may have been submitted after one that still waits.
    const auto done = std::ranges::find(transfers_, true, &Transfer::done);
    // EAGAIN says nothing is ready yet; ENODEV comes only once all finished transfers are
    // collected.
    if (done == transfers_.end()) return unplugged ? ENODEV : EAGAIN;
    UMockdevIoctlData *place = umockdev_ioctl_data_resolve(argument, 0, sizeof(void *), nullptr);
    // The program gets back the address of the URB it submitted.
    umockdev_ioctl_data_set_ptr(place, 0, done->urb);
    g_object_unref(place);
    transfers_.erase(done);
    return 0;
}
