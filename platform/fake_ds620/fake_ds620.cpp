#include "platform/fake_ds620/body/ds620_body.h"
#include "platform/played_usb/played_usb_device.h"

#include <csignal>
#include <fstream>
#include <iostream>
#include <poll.h>
#include <sstream>
#include <unistd.h>

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

namespace {

// A printer on its cable, ruled by files in its folder.
class PluggedDs620 {
public:
    PluggedDs620(const Ds620Body::Setup &setup, const fs::path &folder)
        : serial_(setup.serial), folder_(folder), body_(setup, folder) {
        plug();
    }

    void live() {
        const bool isHeld = device_->claims() > 0;
        {
            const std::lock_guard lock(mutex_);
            if (const fs::path file = folder_ / "faults"; fs::exists(file) && !fs::is_empty(file)) {
                std::stringstream text;
                text << std::ifstream(file).rdbuf();
                body_.add(readDs620Faults(text.str()));
                fs::remove(file);
            }
            if (fs::remove(folder_ / "clear")) body_.clear(now());
            if (fs::exists(folder_ / "photo") && body_.printPhoto(now())) fs::remove(folder_ / "photo");
            body_.live(now(), isHeld);
        }
        followCable();
    }

private:
    Ds620Body::Time now() const { return Clock::now() - start_; }

    void plug() {
        device_ = std::make_unique<PlayedUsbDevice>(UsbDescription{.vendor = 0x1452,
                                                                   .product = 0x8B01,
                                                                   .maker = "Dai Nippon Printing",
                                                                   .model = "DS620",
                                                                   .serial = serial_,
                                                                   .interfaces = {{7, 1, 2, {{out}, {in}}}}});
        device_->heldByKernel = true;
        device_->asked = [this](const PlayedUsbDevice::Request &request, const auto &) { return asked(request); };
        device_->received = [this](uint8_t, const PlayedUsbDevice::Bytes &bytes) { receive(bytes); };
    }

    std::optional<PlayedUsbDevice::Bytes> asked(const PlayedUsbDevice::Request &request) const {
        if (request.type != 0xA1 || request.code != 0) return {};
        const std::string text = "MFG:Dai Nippon Printing;MDL:DS620;CLS:PRINTER;SN:" + serial_ + ";";
        const size_t length = text.size() + 2;
        PlayedUsbDevice::Bytes id{uint8_t(length >> 8), uint8_t(length)};
        id.insert(id.end(), text.begin(), text.end());
        return id;
    }

    void receive(const PlayedUsbDevice::Bytes &bytes) {
        const std::lock_guard lock(mutex_);
        for (const auto &answer : body_.receive(bytes, now()))
            if (!answer.empty()) device_->send(in, answer, false);
        if (body_.pulledFor()) device_->unplugged = true; // at this very byte
    }

    void followCable() {
        std::optional<int> pulledFor;
        {
            const std::lock_guard lock(mutex_);
            pulledFor = body_.pulledFor();
        }
        if (!pulledFor) return;
        if (!pulledAt_) {
            device_->set(&PlayedUsbDevice::unplugged);
            pulledAt_ = now();
        }
        if (*pulledFor == 0 || now() - *pulledAt_ < std::chrono::milliseconds(*pulledFor)) return;
        pulledAt_.reset();
        device_->leaveBus();
        pulled_.push_back(std::move(device_)); // a slow program may still have it open
        {
            const std::lock_guard lock(mutex_);
            body_.plug(now());
        }
        plug();
    }

    static constexpr uint8_t out = 0x01, in = 0x82;
    const std::string serial_;
    const fs::path folder_;
    const Clock::time_point start_ = Clock::now();
    std::mutex mutex_; // taken after the device's own
    Ds620Body body_;
    std::optional<Ds620Body::Time> pulledAt_;
    std::unique_ptr<PlayedUsbDevice> device_;
    std::vector<std::unique_ptr<PlayedUsbDevice>> pulled_;
};

bool read(const std::string &argument, Ds620Body::Setup &setup) {
    const size_t sign = argument.find('=');
    const std::string name = argument.substr(0, sign), value = sign == argument.npos ? "" : argument.substr(sign + 1);
    if (name == "firmware") return setup.firmware = value, true;
    if (name == "media") return setup.media = std::stoi(value), true;
    if (name == "stickers") return setup.stickers = std::stoi(value), true;
    if (name == "remaining") return setup.remaining = std::stoi(value), true;
    if (name == "asleep") return setup.asleep = std::stoi(value), true;
    if (name == "pace") return setup.pace = std::stod(value), true;
    if (name == "patience") return setup.patience = Ds620Body::Time(std::stod(value)), true;
    return false;
}

} // namespace

// umockdev-wrapper fake_ds620 [NAME=VALUE…] FOLDER/SERIAL…
// Plays a printer for each folder, all on one USB bus, until its input is closed. A setting holds for the folders after
// it. The first line it writes is the environment in which other programs find the bus. A file "faults" in a printer's
// folder is read and taken away, a file "clear" is the operator's hand, and a file "photo" is an ordinary print, gone
// when it is done.
int main(int count, char **arguments) try {
    std::signal(SIGPIPE, SIG_IGN); // programs on the bus may die at any moment
    Ds620Body::Setup setup;
    std::vector<std::unique_ptr<PluggedDs620>> printers;
    for (int i = 1; i < count; ++i) {
        if (read(arguments[i], setup)) continue;
        const fs::path folder = fs::absolute(arguments[i]);
        fs::create_directories(folder);
        setup.serial = folder.filename();
        printers.push_back(std::make_unique<PluggedDs620>(setup, folder));
    }
    if (printers.empty()) throw std::runtime_error("which folder?");
    std::cout << "UMOCKDEV_DIR=" << getenv("UMOCKDEV_DIR") << " LD_PRELOAD=" << getenv("LD_PRELOAD") << std::endl;

    for (pollfd input{STDIN_FILENO, POLLIN}; poll(&input, 1, 5) == 0 || !(input.revents & (POLLHUP | POLLIN));)
        for (const auto &printer : printers)
            printer->live();
    return 0;
} catch (const std::exception &error) {
    std::cerr << "fake_ds620: " << error.what() << "\n";
    return 1;
}
