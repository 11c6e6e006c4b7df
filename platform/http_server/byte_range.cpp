/*
 * Turns the text of a range header into an offset and a size within a file of known length, by
 * cutting it at its first dash and weighing both halves.
 */
#include "platform/http_server/byte_range.h"

#include <algorithm>

std::optional<ByteRange> byteRange(const QByteArray &header, qint64 fileSize) {
    const ByteRange whole{0, fileSize};
    const QByteArray range = header.trimmed();
    const qsizetype dash = range.indexOf('-');
    if (!range.startsWith("bytes=") || dash < 0) return whole;
    const auto number = [](const QByteArray &digits) -> std::optional<qint64> {
        const bool isNumber = !digits.isEmpty() && std::all_of(digits.begin(), digits.end(), ::isdigit);
        bool fits = false;
        const qint64 value = digits.toLongLong(&fits);
        return isNumber && fits ? std::optional(value) : std::nullopt;
    };
    const QByteArray firstText = range.mid(6, dash - 6), lastText = range.mid(dash + 1);
    const auto first = number(firstText), last = number(lastText);
    if (firstText.isEmpty() && last) { // the end of the file
        const qint64 size = std::min(*last, fileSize);
        return size > 0 ? std::optional(ByteRange{fileSize - size, size}) : std::nullopt;
    }
    if (!first || (!last && !lastText.isEmpty()) || (last && *last < *first)) return whole;
    if (*first >= fileSize) return {};
    // The last byte is inclusive and is clipped to the file: of 100 bytes, "bytes=90-500" gives
    // min(500, 99) - 90 + 1 = 10, and "bytes=90-" the same through value_or(100).
    return ByteRange{*first, std::min(last.value_or(fileSize), fileSize - 1) - *first + 1};
}
