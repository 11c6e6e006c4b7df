/*
 * Asks the printer by USB and turns its answers into numbers. The constructor asks once for what
 * it keeps, such as the serial number and the media; the other methods ask anew at each call.
 * number() turns an answer without a number into an exception.
 */
#include "dyesub_backend/ds620.h"

#include <cstdio>
#include <stdexcept>
#include <tuple>

namespace dyesub {

Ds620::Ds620(UsbPrinter &usb) : usb_(usb) {
    const Abilities able = abilities(usb.maker(), usb.ask("INFO", "FVER"));
    joins_panels = able.joins_panels;
    serial = usb.ask("INFO", "SERIAL_NUMBER");
    const std::string loaded = usb.ask("INFO", "MEDIA");
    // Takes three digits from the fifth letter on and rounds odd codes down, so 311 counts as 310.
    // An answer that is too short gives 0 instead of an exception.
    media = number_in(loaded.substr(std::min<size_t>(4, loaded.size()), 3)).value_or(0) / 2 * 2;
    // The second question is put only to firmware that knows it.
    is_sticker = able.knows_stickers && number("INFO", "MEDIA_EXT_CODE", 7) == 1;
    full_roll_ = number("INFO", "MQTY_DEFAULT", 4);
}

int Ds620::number(std::string_view word, std::string_view subcommand, size_t first) {
    const std::string answer = usb_.ask(word, subcommand);
    const std::optional<int> number = number_in(answer, first);
    if (!number)
        throw std::runtime_error("The printer answers " + std::string(subcommand) + " with \"" + answer + "\"");
    return *number;
}

int Ds620::status() { return number("INFO", "STATUS"); }
int Ds620::free_buffers() { return number("INFO", "FREE_PBUFFER", 3); }
std::string Ds620::panorama() { return usb_.ask("INFO", "PANORAMA_PRINT"); }

int Ds620::remaining() {
    const int left = number("INFO", "MQTY", 4);
    // A percentage of the full roll: 100 of 400 sheets give 25. Without a roll size the bare count
    // stands in, which avoids a division by zero.
    std::fprintf(stderr, "ATTR: marker-levels=%d\n", full_roll_ > 0 ? left * 100 / full_roll_ : left);
    std::fprintf(stderr, "ATTR: marker-message='\"%d native prints remaining on 6x8 (A5) media\"'\n", left);
    std::fprintf(stderr, "STATE: %cmedia-empty\n", left == 0 ? '+' : '-');
    return left;
}

Readings Ds620::readings() {
    Readings now;
    now.status = status();
    now.lifetime = number("MNT_RD", "COUNTER_LIFE", 2);
    now.cuts = number("MNT_RD", "COUNTER_P", 2);
    now.pending = number("INFO", "PQTY", 4);
    now.panorama = number("INFO", "PANORAMA_PRINT");
    // Asked directly, as remaining() would write to the log at each poll.
    now.remaining = number("INFO", "MQTY", 4);
    return now;
}

Abilities abilities(const std::string &maker, const std::string &firmware) {
    int major = 0, minor = 0; // of a printer whose firmware is being replaced
    // Skips the model up to a space or dot, so "DS620 01.32" gives 1 and 32. What doesn't parse
    // stays 0.0, which no maker's minimum accepts.
    if (firmware.find("RW") == std::string::npos) std::sscanf(firmware.c_str(), "%*[^ .]%*[ .]%d.%d", &major, &minor);
    const std::pair version(major, minor);
    if (maker.starts_with("Dai")) return {version >= std::pair(1, 32), version >= std::pair(1, 33)};
    if (maker.starts_with("CIT")) return {version >= std::pair(1, 1), false};
    return {false, maker.starts_with("F")};
}

} // namespace dyesub
