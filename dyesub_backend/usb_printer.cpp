/*
 * Finds one DS620 on the USB bus by its serial number, claims its printing interface and exchanges
 * commands and answers with it. The constructor opens each fitting device in turn until the number
 * matches. After that send moves bytes out in pieces, and ask sends a question and reads a length
 * and then the text. The libusb objects belong to Usb, which gives them back in its destructor,
 * also when the constructor throws.
 */
#include "dyesub_backend/usb_printer.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <libusb.h>
#include <stdexcept>

namespace dyesub {
namespace {

constexpr uint16_t vendor = 0x1452, product = 0x8B01;

// Address 0 belongs to the control pipe, so 0 can stand for a pipe that wasn't found.
struct Pipes {
    int interface = -1, setting = 0;
    uint8_t in = 0, out = 0;
};

// The first setting that carries commands both ways. Printing over IPP is another language.
Pipes find_pipes(const libusb_config_descriptor &configuration) {
    for (int i = 0; i < configuration.bNumInterfaces; ++i) {
        const libusb_interface &interface = configuration.interface[i];
        for (int s = 0; s < interface.num_altsetting; ++s) {
            const libusb_interface_descriptor &setting = interface.altsetting[s];
            if (setting.bInterfaceClass == LIBUSB_CLASS_PRINTER && setting.bInterfaceProtocol == 4) continue;
            Pipes pipes{setting.bInterfaceNumber, setting.bAlternateSetting, 0, 0};
            for (int e = 0; e < setting.bNumEndpoints; ++e) {
                const libusb_endpoint_descriptor &endpoint = setting.endpoint[e];
                // The low two bits hold the kind of transfer.
                if ((endpoint.bmAttributes & 3) != LIBUSB_TRANSFER_TYPE_BULK) continue;
                uint8_t &pipe = endpoint.bEndpointAddress & LIBUSB_ENDPOINT_IN ? pipes.in : pipes.out;
                // The first bulk pipe of each direction is kept, and further ones are passed over.
                if (!pipe) pipe = endpoint.bEndpointAddress;
            }
            if (pipes.in && pipes.out) return pipes;
        }
    }
    return {};
}

std::string text_of(libusb_device_handle *handle, uint8_t index) {
    unsigned char text[64];
    // Index 0 means that the device has no such text. An error comes back as a negative size and
    // gives an empty text too.
    const int size = index ? libusb_get_string_descriptor_ascii(handle, index, text, sizeof text) : 0;
    return without_end(std::string(text, text + std::max(size, 0)));
}

} // namespace

struct UsbPrinter::Usb {
    libusb_context *context = nullptr;
    libusb_device **devices = nullptr;
    libusb_device_handle *handle = nullptr;
    libusb_device_descriptor about{};
    Pipes pipes;
    bool is_claimed = false;

    // The order matters: the handle goes before the list of devices, and the context last, because
    // both came from it.
    ~Usb() {
        close();
        if (devices) libusb_free_device_list(devices, 1);
        if (context) libusb_exit(context);
    }

    // False for what is no DS620, or can't be opened.
    bool open(libusb_device *device) {
        libusb_get_device_descriptor(device, &about);
        libusb_config_descriptor *configuration = nullptr;
        if (about.idVendor != vendor || about.idProduct != product ||
            libusb_get_active_config_descriptor(device, &configuration) != 0)
            return false;
        // Only numbers are copied, so the configuration can be freed at once.
        pipes = find_pipes(*configuration);
        libusb_free_config_descriptor(configuration);
        const int result = pipes.in ? libusb_open(device, &handle) : LIBUSB_ERROR_NOT_SUPPORTED;
        if (result != 0)
            std::fprintf(stderr, "ERROR: Could not open device %04x:%04x - %d (need to be root?)\n", vendor, product,
                         result);
        return result == 0;
    }
    // May be called again and again: the constructor does so after each wrong device, and the
    // destructor once more. The interface is released first, as that needs the open handle.
    void close() {
        if (is_claimed) libusb_release_interface(handle, pipes.interface);
        if (handle) libusb_close(handle);
        is_claimed = false;
        handle = nullptr;
    }
    // What stands in the way, for the operator; nothing if it is ours.
    const char *claim() {
        libusb_set_auto_detach_kernel_driver(handle, 1); // and the other way round at the end
        is_claimed = libusb_claim_interface(handle, pipes.interface) == 0;
        if (!is_claimed) return "DS620 USB 接口被占用，请等待其他打印任务完成";
        // The interface is ours already, so close releases it even if the setting is refused.
        if (pipes.setting && libusb_set_interface_alt_setting(handle, pipes.interface, pipes.setting) != 0)
            return "无法设置 USB 打印接口";
        forget_old_answers();
        return nullptr;
    }
    // What a program before us asked and didn't wait for would be taken for an answer to us.
    void forget_old_answers() {
        // A quiet pipe costs one wait of 20 milliseconds, which ends the loop. The limit of 100
        // reads keeps a device that goes on talking from holding us here.
        constexpr unsigned moment = 20;
        Bytes rest(4096);
        int size = 0, result = 0;
        for (int i = 0; i < 100 && result == 0; ++i)
            result = libusb_bulk_transfer(handle, pipes.in, rest.data(), int(rest.size()), &size, moment);
        // A stalled pipe stays stalled until it is cleared, and the first real answer would be
        // lost.
        if (result == LIBUSB_ERROR_PIPE) libusb_clear_halt(handle, pipes.in);
    }
};

UsbPrinter::UsbPrinter(const Report &report, const std::string &serial)
    : report_(report), usb_(std::make_unique<Usb>()) {
    // Nothing after a call of fail deals with the failure, so it must not return.
    if (libusb_init(&usb_->context) != 0) report.fail("无法初始化 USB 打印组件");
    // Negative on an error; the loop then does nothing and the printer counts as not found.
    const ssize_t count = libusb_get_device_list(usb_->context, &usb_->devices);
    bool found = false;
    for (ssize_t i = 0; i < count && !found; ++i) {
        // The device that matches stays open, and a wrong one is closed before the next is tried,
        // since there is only one handle.
        found = usb_->open(usb_->devices[i]) && has_serial(serial);
        if (!found) usb_->close();
    }
    if (!found) report.fail("未找到所选序列号的 USB DS620");
    // has_serial had to claim it already to ask for its number.
    if (usb_->is_claimed) return;
    if (const char *problem = usb_->claim()) report.fail(problem);
}

// Others may be at work with the printers that we don't want, so only one that hides its number is claimed for it.
bool UsbPrinter::has_serial(const std::string &serial) try {
    // claim returns nothing on success, so the question is asked only if the interface is ours. A
    // device that can't be claimed, or throws a runtime_error while it is asked, counts as another
    // one and the search goes on.
    const std::string told = text_of(usb_->handle, usb_->about.iSerialNumber);
    return told.empty() ? !usb_->claim() && ask("INFO", "SERIAL_NUMBER") == serial : told == serial;
} catch (const std::runtime_error &) {
    return false;
}

// Stands here because unique_ptr needs the whole of Usb to delete it, and the header doesn't have
// it.
UsbPrinter::~UsbPrinter() = default;

std::string UsbPrinter::maker() const { return text_of(usb_->handle, usb_->about.iManufacturer); }

// Never returns normally: send and read go on as if the transfer had succeeded.
void UsbPrinter::give_up(const char *what, int result, size_t moved, size_t size, uint8_t pipe) {
    if (result == LIBUSB_ERROR_PIPE) libusb_clear_halt(usb_->handle, pipe); // for the next operation
    report_.time_left();                                                    // its end may be the reason
    char text[120];
    std::snprintf(text, sizeof text, "Failure to %s printer (libusb error %d: (%zu/%zu at 0x%02x))", what, result,
                  moved, size, pipe);
    throw std::runtime_error(text);
}

void UsbPrinter::send(ByteView bytes) {
    constexpr size_t largest = 65536;
    // A transfer may take less than it was offered, so we go on from what was really sent. 70000
    // bytes go as 65536 and 4464 if each piece is taken whole.
    while (!bytes.empty()) {
        const size_t size = std::min(bytes.size(), largest);
        int sent = 0;
        // Worked out anew for each piece, so that many pieces together can't outlast the whole
        // operation.
        const Time limit = std::min(report_.limits.transfer, report_.time_left());
        // libusb takes a pointer to non-const bytes for both directions, and only reads them here.
        const int result = libusb_bulk_transfer(usb_->handle, usb_->pipes.out, const_cast<uint8_t *>(bytes.data()),
                                                int(size), &sent, unsigned(limit.count()));
        if (result != 0) give_up("send data to", result, size_t(sent), size, usb_->pipes.out);
        bytes = bytes.subspan(size_t(sent));
    }
}

// At most one transfer: a printer that sends half of what it announced has lost the thread.
std::string UsbPrinter::read(size_t size) {
    // What an earlier transfer brought beyond its need is used first, and may be enough without a
    // new one.
    if (arrived_.size() < size) {
        // An error is negative, and 64 takes its place.
        const size_t packet =
            size_t(std::max(libusb_get_max_packet_size(libusb_get_device(usb_->handle), usb_->pipes.in), 64));
        // Rounded up to whole packets, since a device that sends more than the buffer holds causes
        // an overflow. For 8 bytes and packets of 512 this asks for 512.
        Bytes bytes((size - arrived_.size() + packet - 1) / packet * packet);
        int count = 0;
        const Time limit = std::min(report_.limits.transfer, report_.time_left());
        const int result = libusb_bulk_transfer(usb_->handle, usb_->pipes.in, bytes.data(), int(bytes.size()), &count,
                                                unsigned(limit.count()));
        // Kept whatever the result: a transfer that timed out may still have brought enough, so
        // the amount decides and not the result.
        arrived_.append(bytes.begin(), bytes.begin() + count);
        if (arrived_.size() < size) give_up("receive data from", result, arrived_.size(), size, usb_->pipes.in);
    }
    const std::string part = arrived_.substr(0, size);
    // The rest stays for the next call, as when the length and the text come in one packet.
    arrived_.erase(0, size);
    return part;
}

std::string UsbPrinter::ask(std::string_view word, std::string_view subcommand) {
    constexpr int longest = 4096;
    send(command(word, subcommand));
    const std::string length = read(8);
    const std::optional<int> size = number_in(length);
    // A garbled length must not decide how much is read, so anything but digits, or more than
    // 4096, ends the question here.
    if (!size || *size > longest) throw std::runtime_error("No answer from the printer, but " + length);
    return without_end(read(size_t(*size)));
}

std::string without_end(std::string answer) {
    // Without a carriage return find gives npos, and erase would throw for that; the size of the
    // text erases nothing.
    answer.erase(std::min(answer.find('\r'), answer.size()));
    // As a signed char a byte above 127 would be negative and be cut off like a blank. Zero bytes
    // do go.
    while (!answer.empty() && uint8_t(answer.back()) <= ' ')
        answer.pop_back();
    return answer;
}

std::optional<int> number_in(const std::string &answer, size_t first) {
    int number = 0;
    const char *const end = answer.data() + answer.size();
    // A start beyond the end becomes the end, and an empty range is no number. "PQ000012" from 4
    // reads 0012 and gives 12, while "PQ0012AB" stops before the A, short of the end, and gives
    // nothing.
    const auto [last, problem] = std::from_chars(answer.data() + std::min(first, answer.size()), end, number);
    return problem == std::errc() && last == end && number >= 0 ? std::optional(number) : std::nullopt;
}

} // namespace dyesub
