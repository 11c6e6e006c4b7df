/*
 * Plays a USB device to programs that run under umockdev. The constructor lists the device in a
 * shared test bed and connects handle(), which passes each ioctl to answer() and completes it with
 * the errno that comes back. Submitted URBs wait in transfers_; serve() moves data between them,
 * the queued packets and the received callback, and reap() hands finished ones back to the program
 * that made them. The state of one device is guarded by its mutex_, while the addresses and the
 * test bed are shared by the devices and guarded by busMutex.
 */
#include "platform/played_usb/played_usb_device.h"

#include <algorithm>
#include <cerrno>
#include <cstddef>
#include <cstring>
#include <linux/usbdevice_fs.h>
#include <set>
#include <stdexcept>
#include <sys/ioctl.h>
#include <utility>

namespace {

using Bytes = PlayedUsbDevice::Bytes;

std::mutex busMutex;
std::set<uint8_t> addresses; // in use

// Counts up from the wish, or from 2 without one, until an address is not taken: a wish for 5
// while 5 is in use gives 6. The address stays reserved until the destructor erases it.
uint8_t freeAddress(uint8_t wish) {
    const std::lock_guard lock(busMutex);
    uint8_t address = wish ? wish : 2;
    while (!addresses.insert(address).second)
        ++address;
    return address;
}

// One for all devices of the program.
std::shared_ptr<UMockdevTestbed> testbed() {
    // A weak pointer, so the bed goes with the last device that holds it, and the next device
    // makes a new one.
    static std::weak_ptr<UMockdevTestbed> known;
    const std::lock_guard lock(busMutex);
    auto bed = known.lock();
    if (!bed) known = bed = {umockdev_testbed_new(), g_object_unref};
    return bed;
}

std::string nodeOf(uint8_t address) {
    // Padded to three digits, so address 7 becomes /dev/bus/usb/001/007. An address has at most
    // three digits, so the count of zeros cannot be negative.
    const std::string number = std::to_string(address);
    return "/dev/bus/usb/001/" + std::string(3 - number.size(), '0') + number;
}
std::string portOf(uint8_t address) { return "1-" + std::to_string(address); }
std::string pathOf(uint8_t address) { return "/sys/devices/usb1/" + portOf(address); }

std::string hex(const Bytes &bytes) {
    std::string text;
    for (const uint8_t byte : bytes)
        text += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
    return text;
}

// High byte first and in small letters, unlike the hex of bytes: 0x04A9 gives 04a9.
std::string hex(uint16_t number) {
    std::string text = hex(Bytes{uint8_t(number >> 8), uint8_t(number)});
    std::ranges::transform(text, text.begin(), [](char letter) { return char(std::tolower(letter)); });
    return text;
}

// As umockdev reads recorded devices.
std::string recordOf(const UsbDescription &device, uint8_t address) {
    // The record names the node without its leading /dev/, which are the 5 characters cut off
    // below, and takes DEVNUM from the node's last three digits.
    const std::string node = nodeOf(address), descriptors = hex(device.descriptors());
    std::string record =
        "P: /devices/usb1/" + portOf(address) + "\nN: " + node.substr(5) + "=" + descriptors + "\nE: DEVNAME=" + node +
        "\nE: DEVTYPE=usb_device\nE: SUBSYSTEM=usb\nE: BUSNUM=001\nE: DEVNUM=" + node.substr(node.size() - 3) +
        "\nE: ID_VENDOR_ID=" + hex(device.vendor) + "\nE: ID_MODEL_ID=" + hex(device.product) + "\n";
    const auto attribute = [&](const char *name, const std::string &value) {
        // The value ends in an escaped line break, which becomes part of the attribute, and then
        // in a real one, which ends the record's line. An empty value leaves the attribute out
        // altogether.
        if (!value.empty()) record += std::string("A: ") + name + "=" + value + "\\n\n";
    };
    attribute("busnum", "1");
    attribute("devnum", std::to_string(address));
    attribute("idVendor", hex(device.vendor));
    attribute("idProduct", hex(device.product));
    attribute("speed", "480");
    attribute("bConfigurationValue", "1");
    attribute("manufacturer", device.maker);
    attribute("product", device.model);
    attribute("serial", device.serial);
    return record + "H: descriptors=" + descriptors + "\n\n";
}

// Thrown when the program's memory cannot be reached, and caught in handle(), so the functions
// between need not pass the failure on.
struct ProgramHasDied {};

// Follows the pointer at the offset into the program's memory. The caller owns the reference it
// gets and has to release it or pass it on.
UMockdevIoctlData *memoryOf(UMockdevIoctlData *data, size_t offset, size_t size) {
    UMockdevIoctlData *memory = umockdev_ioctl_data_resolve(data, offset, size, nullptr);
    return memory ? memory : throw ProgramHasDied();
}

void write(UMockdevIoctlData *data, size_t offset, const void *bytes, size_t size) {
    // Nothing is written for an empty packet or reply. The cast is there because the library takes
    // a pointer to changeable bytes.
    if (size) umockdev_ioctl_data_update(data, offset, static_cast<guint8 *>(const_cast<void *>(bytes)), gint(size));
}

template <class T>
T valueAt(UMockdevIoctlData *argument) {
    T value{};
    UMockdevIoctlData *data = memoryOf(argument, 0, sizeof value);
    std::memcpy(&value, data->data, sizeof value);
    g_object_unref(data);
    return value;
}

} // namespace

// Copied into the queue as a plain value, so copies share the same two references. That is why no
// destructor releases them: free() is called once, when the transfer is taken out of the queue.
struct PlayedUsbDevice::Transfer {
    UMockdevIoctlClient *program;
    UMockdevIoctlData *urb, *buffer;
    uint8_t endpoint;
    size_t size;
    size_t held = 0;
    bool done = false;

    bool isInput() const { return endpoint & 0x80; }
    // Status is 0 or a negative errno. The count is written on failure too, so a program learns
    // how much had arrived before a cancellation. The transfer stays queued until it is reaped.
    void finish(int status) {
        const int moved = int(held);
        write(urb, offsetof(usbdevfs_urb, status), &status, sizeof status);
        write(urb, offsetof(usbdevfs_urb, actual_length), &moved, sizeof moved);
        done = true;
    }
    void free() const {
        g_object_unref(buffer);
        g_object_unref(urb);
    }
};

PlayedUsbDevice::PlayedUsbDevice(UsbDescription description, uint8_t wish)
    : address(freeAddress(wish)), description_(std::move(description)), bed_(testbed()),
      kernel_(umockdev_ioctl_base_new()) {
    GError *error = nullptr;
    // The handlers are connected before the device is listed, and the event comes last, so a
    // program that reacts to it finds a device that answers.
    g_signal_connect(kernel_, "handle-ioctl", G_CALLBACK(handle), this);
    g_signal_connect(kernel_, "client-vanished", G_CALLBACK(cleanUpBehind), this);
    if (!umockdev_testbed_add_from_string(bed_.get(), recordOf(description_, address).c_str(), &error) ||
        !umockdev_testbed_attach_ioctl(bed_.get(), nodeOf(address).c_str(), kernel_, &error))
        throw std::runtime_error(error->message);
    umockdev_testbed_uevent(bed_.get(), pathOf(address).c_str(), "add");
}

PlayedUsbDevice::~PlayedUsbDevice() {
    // The address is given up last; until then no new device can get the node that this one is
    // still leaving.
    umockdev_testbed_detach_ioctl(bed_.get(), nodeOf(address).c_str(), nullptr);
    leaveBus();
    g_object_unref(kernel_);
    const std::lock_guard lock(busMutex);
    addresses.erase(address);
}

void PlayedUsbDevice::leaveBus() {
    set(&PlayedUsbDevice::unplugged);
    // Later calls end here, so the destructor may follow an explicit leaveBus() without a second
    // removal.
    if (std::exchange(hasLeft_, true)) return;
    umockdev_testbed_uevent(bed_.get(), pathOf(address).c_str(), "remove");
    umockdev_testbed_remove_device(bed_.get(), pathOf(address).c_str());
}

void PlayedUsbDevice::send(uint8_t endpoint, const Bytes &bytes, bool endsWithEmptyPacket) {
    // With packets of 512 bytes, 600 bytes become 512 and 88, while 1024 become two full ones and,
    // if wanted, an empty one. Sending no bytes can thus queue a single empty packet. Nothing
    // moves yet: serve() takes the packets when the program next submits, discards or reaps.
    const size_t packetSize = description_.packetSize(endpoint);
    const std::lock_guard lock(mutex_);
    auto &packets = packets_[endpoint];
    for (size_t start = 0; start < bytes.size(); start += packetSize)
        packets.emplace_back(bytes.begin() + ptrdiff_t(start),
                             bytes.begin() + ptrdiff_t(std::min(start + packetSize, bytes.size())));
    if (endsWithEmptyPacket && bytes.size() % packetSize == 0) packets.emplace_back();
}

std::string PlayedUsbDevice::trace() {
    const std::lock_guard lock(mutex_);
    return std::exchange(trace_, {});
}

int PlayedUsbDevice::claims() {
    const std::lock_guard lock(mutex_);
    int all = 0;
    for (const auto &[program, claims] : claims_)
        all += claims;
    return all;
}

// Changes a flag under the lock, because requests read the flags on another thread.
void PlayedUsbDevice::set(bool PlayedUsbDevice::*state, bool value) {
    const std::lock_guard lock(mutex_);
    this->*state = value;
}

gboolean PlayedUsbDevice::handle(UMockdevIoctlBase *, UMockdevIoctlClient *client, gpointer self) {
    auto &device = *static_cast<PlayedUsbDevice *>(self);
    // Held while received and asked run as well. The mutex is recursive, so these may call send()
    // or set() on the same device.
    const std::lock_guard lock(device.mutex_);
    device.program_ = client;
    // Stays in force if the program's memory turns out to be gone.
    int problem = EIO;
    try {
        problem = device.answer(umockdev_ioctl_client_get_request(client), umockdev_ioctl_client_get_arg(client));
    } catch (const ProgramHasDied &) {
    }
    umockdev_ioctl_client_complete(client, problem ? -1 : 0, problem);
    return TRUE;
}

// A program may die in the middle of anything. Nobody may get what it had asked for.
void PlayedUsbDevice::cleanUpBehind(UMockdevIoctlBase *, UMockdevIoctlClient *client, gpointer self) {
    auto &device = *static_cast<PlayedUsbDevice *>(self);
    const std::lock_guard lock(device.mutex_);
    // The predicate runs once for each transfer, so releasing the references inside it happens
    // once too.
    std::erase_if(device.transfers_, [client](const Transfer &transfer) {
        if (transfer.program == client) transfer.free();
        return transfer.program == client;
    });
    device.claims_.erase(client);
}

int PlayedUsbDevice::answer(unsigned long request, UMockdevIoctlData *argument) {
    // Comes before the check for unplugged: transfers that finished earlier can still be collected
    // from a device that has gone, as the capabilities below promise.
    if (request == USBDEVFS_REAPURBNDELAY) return reap(argument);
    if (unplugged) return ENODEV;
    switch (request) {
    case USBDEVFS_GET_CAPABILITIES: {
        const uint32_t modern = USBDEVFS_CAP_ZERO_PACKET | USBDEVFS_CAP_NO_PACKET_SIZE_LIM |
                                USBDEVFS_CAP_BULK_SCATTER_GATHER | USBDEVFS_CAP_REAP_AFTER_DISCONNECT;
        UMockdevIoctlData *data = memoryOf(argument, 0, sizeof modern);
        write(data, 0, &modern, sizeof modern);
        g_object_unref(data);
        return 0;
    }
    case USBDEVFS_GETDRIVER:
        return ENODATA; // no other driver has the interface
    case USBDEVFS_DISCONNECT_CLAIM:
        // The kernel's driver has to let go before claim() looks, or the claim would be refused.
        // letGo_ remembers it, so that a later USBDEVFS_CONNECT brings the driver back.
        letGo_ = std::exchange(heldByKernel, false);
        return claim(valueAt<usbdevfs_disconnect_claim>(argument).interface);
    case USBDEVFS_CLAIMINTERFACE:
        return claim(valueAt<unsigned>(argument));
    case USBDEVFS_IOCTL:
        if (valueAt<usbdevfs_ioctl>(argument).ioctl_code != int(USBDEVFS_CONNECT)) return ENOTTY;
        heldByKernel = std::exchange(letGo_, false);
        return 0;
    case USBDEVFS_RELEASEINTERFACE:
        --claims_[program_];
        trace_ += "release " + std::to_string(valueAt<unsigned>(argument)) + "; ";
        return 0;
    case USBDEVFS_CLEAR_HALT:
        // One flag serves the whole device, so clearing any endpoint ends the halt for the others
        // too.
        halted = false;
        trace_ += "clear " + std::to_string(valueAt<unsigned>(argument)) + "; ";
        return 0;
    case USBDEVFS_RESET:
        // Packets and transfers that wait are kept; output held up by busy moves at the next
        // serve().
        busy = halted = false;
        trace_ += "reset; ";
        return 0;
    case USBDEVFS_SETINTERFACE:
    case USBDEVFS_SETCONFIGURATION:
        return 0;
    case USBDEVFS_SUBMITURB:
        // The reference to the URB passes to submit(), which keeps it in the transfer.
        return submit(memoryOf(argument, 0, sizeof(usbdevfs_urb)));
    case USBDEVFS_DISCARDURB:
        serve(); // what has come is not lost, however late the program was to look
        for (Transfer &transfer : transfers_)
            if (!transfer.done && transfer.urb->client_addr == *reinterpret_cast<gulong *>(argument->data))
                return transfer.finish(-ENOENT), 0;
        return EINVAL;
    default:
        return ENOTTY;
    }
}

int PlayedUsbDevice::claim(unsigned interface) {
    if (heldByAnother || heldByKernel) return EBUSY;
    // Counted per program, not per interface; the number goes into the trace.
    ++claims_[program_];
    trace_ += "claim " + std::to_string(interface) + "; ";
    return 0;
}

int PlayedUsbDevice::submit(UMockdevIoctlData *data) {
    usbdevfs_urb about;
    std::memcpy(&about, data->data, sizeof about);
    const size_t size = size_t(about.buffer_length);
    UMockdevIoctlData *buffer = memoryOf(data, offsetof(usbdevfs_urb, buffer), size);
    Transfer transfer{program_, data, buffer, about.endpoint, size};
    // Control requests are answered at once, even while the device is halted or busy. Failures are
    // reported in the URB and not by this call, so the program meets them when it reaps.
    if (about.type == USBDEVFS_URB_TYPE_CONTROL)
        control(transfer);
    else if (halted)
        transfer.finish(-EPIPE);
    transfers_.push_back(transfer);
    serve();
    return 0;
}

void PlayedUsbDevice::control(Transfer &transfer) {
    const uint8_t *setup = transfer.buffer->data;
    // Setup numbers have their low byte first: bytes 01 03 at place 2 give 0x0301, which asks for
    // string 1.
    const auto number = [setup](size_t at) { return uint16_t(setup[at] | setup[at + 1] << 8); };
    const Request request{setup[0], setup[1], number(2), number(4), number(6)};
    const size_t room = transfer.size - 8;
    const bool isInput = request.type & 0x80;
    std::optional<Bytes> reply;
    // The standard request for a string is answered from the description and neither traced nor
    // passed to asked. A string that does not exist leaves no reply, so the request is refused.
    if (request.type == 0x80 && request.code == 6 && request.value >> 8 == 3) {
        if (Bytes text = description_.text(uint8_t(request.value)); !text.empty()) reply = std::move(text);
    } else {
        trace_ += "request " + std::to_string(request.code) + "; ";
        if (asked) reply = asked(request, isInput ? Bytes() : Bytes(setup + 8, setup + 8 + room));
    }
    if (!reply) return transfer.finish(-EPIPE);
    // A reply longer than the room is cut: 4 bytes with room for 2 report 2. For output,
    // everything behind the 8 setup bytes counts as moved.
    transfer.held = isInput ? std::min(reply->size(), room) : room;
    if (isInput) write(transfer.buffer, 8, reply->data(), transfer.held);
    transfer.finish(0);
}

// Moves what can move, in the order in which the transfers were made.
void PlayedUsbDevice::serve() {
    // The callbacks run after the loop, so an answer they send waits for the next serve().
    std::vector<std::pair<uint8_t, Bytes>> arrived;
    for (Transfer &transfer : transfers_) {
        if (transfer.done) continue;
        if (transfer.isInput()) {
            while (!transfer.done && fill(transfer)) {
            }
        } else if (!busy) {
            // Output is taken whole, whatever its packet size. While busy it stays unfinished
            // until a reset or a discard.
            transfer.held = transfer.size;
            transfer.finish(0);
            const uint8_t *bytes = transfer.buffer->data;
            arrived.emplace_back(transfer.endpoint, Bytes(bytes, bytes + transfer.held));
        }
    }
    for (const auto &[endpoint, bytes] : arrived)
        if (received) received(endpoint, bytes);
}

// Packets go into a transfer until one is short or there is no room. False: no packet waits.
bool PlayedUsbDevice::fill(Transfer &transfer) {
    auto &packets = packets_[transfer.endpoint];
    if (packets.empty()) return false;
    const Bytes packet = std::move(packets.front());
    packets.pop_front();
    const size_t room = transfer.size - transfer.held;
    // The packet has already left the queue, so one that does not fit is lost and the transfer
    // fails.
    if (packet.size() > room) return transfer.finish(-EOVERFLOW), true;
    write(transfer.buffer, transfer.held, packet.data(), packet.size());
    transfer.held += packet.size();
    // With packets of 512, 600 bytes end a transfer of 4096 at the short 88. A transfer of 1024
    // ends when the second full packet fills it, and an empty packet behind that ends the next
    // transfer with no bytes.
    if (packet.size() == room || packet.size() < description_.packetSize(transfer.endpoint)) transfer.finish(0);
    return true;
}

int PlayedUsbDevice::reap(UMockdevIoctlData *argument) {
    if (!unplugged) serve();
    const auto done = std::ranges::find_if(
        transfers_, [this](const Transfer &transfer) { return transfer.done && transfer.program == program_; });
    // EAGAIN means that nothing is finished yet; after unplugging, ENODEV comes once this
    // program's finished transfers have been collected.
    if (done == transfers_.end()) return unplugged ? ENODEV : EAGAIN;
    UMockdevIoctlData *place = memoryOf(argument, 0, sizeof(void *));
    umockdev_ioctl_data_set_ptr(place, 0, done->urb);
    g_object_unref(place);
    done->free();
    transfers_.erase(done);
    return 0;
}

PlayedUsbCamera::PlayedUsbCamera(uint16_t vendor, uint16_t product, const std::string &serial, uint8_t address)
    : PlayedUsbDevice({vendor, product, "Maker", "Camera", serial, {stillImageInterface()}}, address) {
    asked = [](const Request &request, const Bytes &) -> std::optional<Bytes> {
        constexpr uint8_t cancel = 0x64, status = 0x67;
        // Empty bytes accept the request without data, while the empty optional at the end refuses
        // it.
        if (request.code == cancel) return Bytes();
        // Low bytes first: the length 4, then 0x2001, which is PTP's code for OK.
        if (request.code == status) return Bytes{4, 0, 0x01, 0x20};
        return {};
    };
}
