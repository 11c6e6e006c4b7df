#pragma once

#include "dyesub_backend/dnp_command.h"
#include "dyesub_backend/report.h"

#include <memory>
#include <optional>
#include <string>

namespace dyesub {

// A DS620 on the USB bus. It is this process's alone until the object dies; then the kernel's own driver has it again.
// What fails throws std::runtime_error, with a text for the log.
class UsbPrinter {
public:
    // Ends the operation if there is none with this serial number, or another program has it.
    UsbPrinter(const Report &report, const std::string &serial);
    ~UsbPrinter();

    void send(ByteView bytes);
    std::string ask(std::string_view word, std::string_view subcommand);

    std::string maker() const;

private:
    struct Usb;
    bool has_serial(const std::string &serial);
    std::string read(size_t size);
    [[noreturn]] void give_up(const char *what, int result, size_t moved, size_t size, uint8_t pipe);

    const Report &report_;
    std::unique_ptr<Usb> usb_;
    std::string arrived_; // and not read yet
};

// The printer ends its answers with a carriage return, and some with blanks.
std::string without_end(std::string answer);
// Of an answer, from this letter on; nothing unless it is a number up to the answer's end.
std::optional<int> number_in(const std::string &answer, size_t first = 0);

} // namespace dyesub
