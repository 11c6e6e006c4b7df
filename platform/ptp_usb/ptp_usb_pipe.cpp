/*
 * Drives one PTP camera over libusb. The constructor finds the device by bus and address, picks
 * its endpoints from the descriptors, then opens and claims it; a failure on the way throws
 * through `check`, and `Usb` gives back what was acquired so far. Afterwards `read` and `write`
 * both run through `transfer` and report problems as negative numbers instead of throwing.
 * `cancelTransaction` brings both sides back in step after a stuck exchange, using the control
 * pipe, `clearHalts` and `read`.
 */
#include "platform/ptp_usb/ptp_usb_pipe.h"

#include <algorithm>
#include <array>
#include <libusb.h>
#include <stdexcept>
#include <thread>

// Owns what the constructor acquires step by step: `claimed` stays -1 until the claim succeeded,
// so a throw halfway releases only what is held.
struct PtpUsbPipe::Usb {
    libusb_context *context = nullptr;
    libusb_device_handle *handle = nullptr;
    int claimed = -1;

    // The order matters: a release needs the open handle, and the handle must be closed before its
    // context ends.
    ~Usb() {
        if (claimed >= 0) libusb_release_interface(handle, claimed);
        if (handle) libusb_close(handle);
        if (context) libusb_exit(context);
    }
};

namespace {

// Throws what the operator reads.
void check(int result, const char *step) {
    if (result >= 0) return;
    if (result == LIBUSB_ERROR_BUSY) throw PtpCameraTaken("相机正被其他程序占用");
    if (result == LIBUSB_ERROR_ACCESS) throw PtpCameraTaken("没有权限使用相机");
    if (result == LIBUSB_ERROR_NO_DEVICE) throw std::runtime_error("相机已断开");
    throw std::runtime_error(std::string("无法使用相机 (") + step + ": " + libusb_error_name(result) + ")");
}

// The header gives the number without including libusb.h; if the two differed, callers that
// compare with `timedOut` would miss a timeout.
static_assert(PtpPipe::timedOut == LIBUSB_ERROR_TIMEOUT);

// For libusb, 0 means for ever.
unsigned milliseconds(PtpPipe::Limit limit) { return unsigned(std::max<int64_t>(limit.count(), 1)); }

struct DeviceUnref {
    void operator()(libusb_device *device) const { libusb_unref_device(device); }
};
using Device = std::unique_ptr<libusb_device, DeviceUnref>;

Device findDevice(libusb_context *context, uint8_t busNumber, uint8_t deviceAddress) {
    libusb_device **devices = nullptr;
    // A negative count means there is no list: the loop is skipped, nothing is freed, and the
    // camera counts as gone.
    const auto count = libusb_get_device_list(context, &devices);
    Device found;
    for (ssize_t i = 0; i < count; ++i)
        if (libusb_get_bus_number(devices[i]) == busNumber && libusb_get_device_address(devices[i]) == deviceAddress)
            found.reset(libusb_ref_device(devices[i]));
    // The 1 drops the list's reference to each device, so the match lives on only through the
    // reference taken above.
    if (count >= 0) libusb_free_device_list(devices, 1);
    if (!found) check(LIBUSB_ERROR_NO_DEVICE, "find camera");
    return found;
}

std::vector<UsbInterface> interfacesOf(const libusb_config_descriptor &configuration) {
    std::vector<UsbInterface> interfaces;
    for (int i = 0; i < configuration.bNumInterfaces; ++i) {
        const libusb_interface &alternatives = configuration.interface[i];
        if (alternatives.num_altsetting < 1) continue;
        const libusb_interface_descriptor &setting = alternatives.altsetting[0];
        UsbInterface found{
            .number = setting.bInterfaceNumber, .interfaceClass = setting.bInterfaceClass, .endpoints = {}};
        for (int e = 0; e < setting.bNumEndpoints; ++e)
            found.endpoints.push_back({setting.endpoint[e].bEndpointAddress, setting.endpoint[e].bmAttributes});
        interfaces.push_back(std::move(found));
    }
    return interfaces;
}

std::optional<PtpUsbEndpoints> findEndpoints(libusb_device *device, uint16_t vendorId) {
    libusb_config_descriptor *configuration = nullptr;
    // A device that is not configured has no active description, so the first one is read instead;
    // this throws only if that fails too.
    if (libusb_get_active_config_descriptor(device, &configuration) < 0)
        check(libusb_get_config_descriptor(device, 0, &configuration), "read camera description");
    const auto endpoints = selectPtpInterface(interfacesOf(*configuration), vendorId);
    libusb_free_config_descriptor(configuration);
    return endpoints;
}

} // namespace

PtpUsbPipe::PtpUsbPipe(uint8_t busNumber, uint8_t deviceAddress) : usb_(std::make_unique<Usb>()) {
    check(libusb_init(&usb_->context), "start libusb");
    const Device device = findDevice(usb_->context, busNumber, deviceAddress);
    libusb_device_descriptor about{};
    check(libusb_get_device_descriptor(device.get(), &about), "read camera description");
    rule_ = PtpSessionRule(about.idVendor, about.idProduct);
    // Before it is opened, so that a printer which we may not open is not taken for a camera.
    const auto endpoints = findEndpoints(device.get(), about.idVendor);
    // Address 0 stands for no endpoint. Both bulk ones are needed, while a camera without an
    // interrupt endpoint is accepted.
    if (!endpoints || !endpoints->bulkOut || !endpoints->bulkIn) throw NoPtpInterface();
    endpoints_ = *endpoints;
    check(libusb_open(device.get(), &usb_->handle), "open camera");
    // Has to be set before the claim, which then takes the interface from a kernel driver. The
    // result is ignored, as not every platform supports this.
    libusb_set_auto_detach_kernel_driver(usb_->handle, 1);
    check(libusb_claim_interface(usb_->handle, endpoints_.interfaceNumber), "claim camera");
    usb_->claimed = endpoints_.interfaceNumber;
    clearHalts();
}

PtpUsbPipe::~PtpUsbPipe() = default;

int PtpUsbPipe::write(PtpView bytes, Limit limit) {
    // libusb takes a pointer to non-const bytes for both directions, and only reads them here.
    return transfer(endpoints_.bulkOut, const_cast<uint8_t *>(bytes.data()), bytes.size(), limit);
}

int PtpUsbPipe::read(std::span<uint8_t> bytes, Limit limit) {
    return transfer(endpoints_.bulkIn, bytes.data(), bytes.size(), limit);
}

int PtpUsbPipe::transfer(uint8_t endpoint, uint8_t *bytes, size_t size, Limit limit) {
    int count = 0;
    int result = 0;
    for (int attempt = 0; attempt < 2; ++attempt) {
        result = libusb_bulk_transfer(usb_->handle, endpoint, bytes, int(size), &count, milliseconds(limit));
        if (result != LIBUSB_ERROR_PIPE || count > 0) break;
    }
    // Bytes that moved win over the error: if 300 arrived before the limit, this answers 300 and
    // not the timeout.
    return count > 0 ? count : result;
}

PtpBytes PtpUsbPipe::readEvent(Limit limit) {
    PtpBytes event(64);
    int count = 0;
    // Without an interrupt endpoint the answer is empty at once, with no wait for the limit.
    if (endpoints_.interruptIn)
        libusb_interrupt_transfer(usb_->handle, endpoints_.interruptIn, event.data(), int(event.size()), &count,
                                  milliseconds(limit));
    event.resize(size_t(count)); // also at the limit: an event may fill its last packet
    return event.size() < PtpContainer::headerSize ? PtpBytes() : event;
}

void PtpUsbPipe::cancelTransaction(uint32_t transactionId) {
    constexpr uint8_t cancelRequest = 0x64, getStatus = 0x67;
    constexpr uint8_t toInterface = 0x21, fromInterface = 0xA1;
    constexpr unsigned patience = 500;

    PtpBytes request;
    ptpAppend16(request, 0x4001);
    ptpAppend32(request, transactionId);
    libusb_control_transfer(usb_->handle, toInterface, cancelRequest, 0, endpoints_.interfaceNumber, request.data(),
                            uint16_t(request.size()), patience);
    // Polls until the camera is no longer busy, at most 20 times with 50 ms between. A reply under
    // 4 bytes, which includes a negative error, also ends it, because the status code sits in
    // bytes 2 and 3.
    for (int attempt = 0; attempt < 20; ++attempt) {
        std::array<uint8_t, 20> status{};
        const int count = libusb_control_transfer(usb_->handle, fromInterface, getStatus, 0, endpoints_.interfaceNumber,
                                                  status.data(), uint16_t(status.size()), patience);
        if (count < 4 || ptpRead16(status, 2) != PtpCode::DeviceBusy) break;
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    clearHalts();
    // What the camera had on its way already would be taken for the next answer.
    PtpBytes rest(0x100000);
    // Stops at the first read that brings nothing, be it an empty packet, an error or 20 ms of
    // silence. The cap of 20 keeps a camera that goes on sending from holding the caller.
    for (int transfers = 0; transfers < 20 && read(rest, std::chrono::milliseconds(20)) > 0;)
        ++transfers;
}

void PtpUsbPipe::reset() { libusb_reset_device(usb_->handle); }

// The length of a control transfer has 16 bits, so `bytes` may hold at most 65535.
int PtpUsbPipe::request(PtpView bytes, Limit limit) {
    constexpr uint8_t toInterface = 0x21;
    return libusb_control_transfer(usb_->handle, toInterface, 0, 0, endpoints_.interfaceNumber,
                                   const_cast<uint8_t *>(bytes.data()), uint16_t(bytes.size()), milliseconds(limit));
}

void PtpUsbPipe::clearHalts() {
    libusb_clear_halt(usb_->handle, endpoints_.bulkOut);
    libusb_clear_halt(usb_->handle, endpoints_.bulkIn);
}
