#pragma once

#include "dyesub_backend/usb_printer.h"

namespace dyesub {

// What the printer tells of itself at one moment. The first two are never set back.
struct Readings {
    int lifetime = 0; // grows by two for each panel
    int cuts = 0;
    int pending = 0;   // copies that it still has to print
    int panorama = 0;  // 0: warm and dry enough for one
    int remaining = 0; // sheets
    int status = 0;    // see status_text()
};

// A DS620, its questions and answers. What it leaves unanswered throws std::runtime_error.
class Ds620 {
public:
    explicit Ds620(UsbPrinter &usb);

    std::string serial;
    bool joins_panels = false; // its firmware can print one panorama from several panels
    int media = 0;             // 310: sheets of 6×8 inches, 300: 6×4
    bool is_sticker = false;

    int status();
    int remaining(); // sheets; for the log as well
    int free_buffers();
    std::string panorama(); // "0" when it is ready for one
    Readings readings();
    void send(ByteView bytes) { usb_.send(bytes); }

private:
    int number(std::string_view word, std::string_view subcommand, size_t first = 0);

    UsbPrinter &usb_;
    int full_roll_ = 0; // sheets
};

// What a printer can do, by its maker's name and its firmware such as "DS620 01.32".
struct Abilities {
    bool joins_panels = false;
    bool knows_stickers = false;
    bool operator==(const Abilities &) const = default;
};
Abilities abilities(const std::string &maker, const std::string &firmware);

// A printer that sleeps wakes up by itself when it gets something to do.
constexpr bool is_idle(int status) { return status == 0 || status == 900; }
constexpr bool is_error(int status) { return status >= 1000; }
const char *status_text(int status);

} // namespace dyesub
