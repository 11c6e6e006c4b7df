/*
 * Reads a printer's serial number from its CUPS address, uses it to find the queues that lead to
 * the same printer, and locks that printer against other operations. Both queue lookups go through
 * serial_from_uri, so numbers are compared in their decoded form. The lock is an flock on a file
 * named after the serial number and doesn't involve CUPS.
 */
#include "dyesub_backend/queue_lookup.h"

#include "platform/cups_client/cups_client.h"

#include <QFile>
#include <QStandardPaths>
#include <algorithm>
#include <charconv>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace dyesub {

std::optional<std::string> serial_from_uri(const std::string &uri) {
    constexpr std::string_view key = "serial=";
    size_t start = uri.find("?serial=");
    if (start == std::string::npos) start = uri.find("&serial=");
    if (!uri.starts_with("usb://") || start == std::string::npos) return {};
    start += 1 + key.size();
    // Without a further '&' find gives npos, and substr then takes all that is left.
    const std::string value = uri.substr(start, uri.find('&', start) - start);

    std::string serial;
    for (size_t i = 0; i < value.size(); ++i) {
        uint8_t letter = uint8_t(value[i]);
        if (letter == '%') {
            const char *const digits = value.data() + i + 1;
            // The '%' needs two hex digits behind it: "%41" becomes 'A', while "%4" at the end or
            // "%4G" voids the whole number.
            if (value.size() - i < 3 || std::from_chars(digits, digits + 2, letter, 16).ptr != digits + 2) return {};
            i += 2;
        }
        // Tested after decoding, so "%20" is refused just like a plain space.
        if (letter <= ' ' || letter > '~') return {};
        serial += char(letter);
    }
    return serial.empty() || serial.size() > 255 ? std::nullopt : std::optional(serial);
}

std::optional<std::string> queue_serial(const std::string &name) {
    for (const CupsQueue &queue : CupsClient().queues()) {
        const bool is_ds620 =
            queue.model.find("DS620") != std::string::npos || queue.model.find("DS-620") != std::string::npos;
        if (queue.name == name) return is_ds620 ? serial_from_uri(queue.uri) : std::nullopt;
    }
    return {};
}

// A queue whose address yields no serial number equals none and is passed over.
bool queues_idle(const std::string &serial) {
    CupsClient cups;
    return std::ranges::none_of(cups.queues(), [&](const CupsQueue &queue) {
        return serial_from_uri(queue.uri) == serial && cups.hasWork(queue.name);
    });
}

PrinterLock::PrinterLock(std::string serial) {
    // A slash would make the name point into a subfolder.
    std::ranges::replace(serial, '/', '_');
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation); // nobody else's
    const QByteArray path = QFile::encodeName(folder + "/dnp-ds620-" + QString::fromStdString(serial) + ".lock");
    file_ = ::open(path.constData(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
    // LOCK_NB returns at once when another holds the lock; then, as after a failed open, file_ is
    // negative and is_held says no.
    if (file_ < 0 || ::flock(file_, LOCK_EX | LOCK_NB) == 0) return;
    ::close(file_);
    file_ = -1;
}

PrinterLock::~PrinterLock() {
    if (file_ >= 0) ::close(file_);
}

} // namespace dyesub
