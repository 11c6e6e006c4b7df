#pragma once

#include <optional>
#include <string>

namespace dyesub {

// Of a USB printer's address in CUPS, such as "usb://DNP/DS620?serial=DS6A12".
std::optional<std::string> serial_from_uri(const std::string &uri);

// Of the DS620 behind a queue of this machine's CUPS; nothing if it is another printer or the queue names no number.
// This and the next one throw CupsError.
std::optional<std::string> queue_serial(const std::string &queue);

// Whether none of the queues that lead to this printer has something to print.
bool queues_idle(const std::string &serial);

// Keeps other operations of this user away from a printer until it dies, or the whole program does.
class PrinterLock {
public:
    explicit PrinterLock(std::string serial);
    ~PrinterLock();
    PrinterLock(const PrinterLock &) = delete;

    bool is_held() const { return file_ >= 0; }

private:
    int file_;
};

} // namespace dyesub
