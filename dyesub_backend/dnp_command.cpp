/*
 * Writes and reads the printer's commands and the bitmap header of a dye plane. command() and
 * command_with() both build on header(), and take_command() undoes their work, one command at a
 * time. rows_of_plane() checks the fields that plane_header() writes.
 */
#include "dyesub_backend/dnp_command.h"

#include <charconv>
#include <cstdio>
#include <stdexcept>
#include <string>

namespace dyesub {
namespace {

constexpr uint32_t dots_a_metre = 11808; // 300 dpi

Bytes header(std::string_view word, std::string_view subcommand, const char *length) {
    char text[command_size + 1];
    // Width and precision are equal, so short texts are padded with spaces and long ones cut: 2 +
    // 6 + 16 + 8 letters are 32 in any case. The closing zero stays out of the result.
    std::snprintf(text, sizeof text, "\x1BP%-6.6s%-16.16s%8.8s", std::string(word).c_str(),
                  std::string(subcommand).c_str(), length);
    return {text, text + command_size};
}

void put(Bytes &bytes, size_t place, size_t size, uint32_t value) {
    // The lowest byte goes first: 1920 in four bytes becomes 80 07 00 00.
    for (size_t i = 0; i < size; ++i)
        bytes[place + i] = uint8_t(value >> 8 * i);
}

uint32_t number_at(ByteView bytes, size_t place) {
    return uint32_t(bytes[place]) | uint32_t(bytes[place + 1]) << 8 | uint32_t(bytes[place + 2]) << 16 |
           uint32_t(bytes[place + 3]) << 24;
}

} // namespace

Bytes command_with(std::string_view word, std::string_view subcommand, size_t content_size) {
    char length[24];
    // The field holds eight digits, so the content has to stay below 100,000,000 bytes.
    std::snprintf(length, sizeof length, "%08zu", content_size);
    return header(word, subcommand, length);
}

Bytes command(std::string_view word, std::string_view subcommand, std::string_view content) {
    // Without a content the length is eight spaces, not zeros; take_command() reads them as 0.
    if (content.empty()) return header(word, subcommand, "");
    Bytes bytes = command_with(word, subcommand, content.size());
    bytes.insert(bytes.end(), content.begin(), content.end());
    return bytes;
}

Command take_command(ByteView &stream) {
    const std::string_view text(reinterpret_cast<const char *>(stream.data()), stream.size());
    if (!text.starts_with("\x1BP") || text.size() < command_size)
        throw std::runtime_error("No command in the printjob");
    const std::string_view name = text.substr(2, 22), length = text.substr(24, 8);
    size_t size = 0;
    if (length != "        ") {
        const auto [end, problem] = std::from_chars(length.begin(), length.end(), size);
        // All eight letters have to be digits, so "0000123 " is refused.
        if (problem != std::errc() || end != length.end()) throw std::runtime_error("No length in the printjob");
    }
    // The size was checked above, so this subtraction can't wrap round, as a sum with a huge
    // length might.
    if (size > stream.size() - command_size) throw std::runtime_error("The printjob ends in a command");
    // Only the spaces at the end go; the one that pads "IMAGE" to six letters stays, as in "IMAGE
    // YPLANE". The command holds views, so the stream's bytes have to outlive it.
    const Command command{name.substr(0, name.find_last_not_of(' ') + 1), stream.first(command_size + size),
                          stream.subspan(command_size, size)};
    stream = stream.subspan(command.whole.size());
    return command;
}

Bytes plane_header(int rows) {
    Bytes bytes(plane_header_size, 0);
    bytes[0] = 'B';
    bytes[1] = 'M';
    put(bytes, 2, 4, uint32_t(plane_size(rows)));
    put(bytes, 10, 4, plane_header_size);
    put(bytes, 14, 4, 40);
    put(bytes, 18, 4, native_width);
    put(bytes, 22, 4, uint32_t(rows));
    put(bytes, 26, 2, 1);
    put(bytes, 28, 2, 8); // bits a dot
    put(bytes, 34, 4, uint32_t(rows) * native_width);
    put(bytes, 38, 4, dots_a_metre);
    put(bytes, 42, 4, dots_a_metre);
    put(bytes, 46, 4, 256); // greys, listed from here on
    // Each entry has the grey three times and a zero. The table ends at 54 + 1024 = 1078, and the
    // rest of the header stays zero.
    for (size_t grey = 0; grey < 256; ++grey)
        put(bytes, 54 + 4 * grey, 3, uint32_t(grey * 0x010101));
    return bytes;
}

int rows_of_plane(ByteView plane) {
    const auto refuse = [](const char *what, uint32_t value) {
        throw std::runtime_error(what + std::to_string(value) + "), aborting!");
    };
    if (plane.size() < plane_header_size) refuse("Incomplete plane (", uint32_t(plane.size()));
    const uint32_t resolution = number_at(plane, 42), width = number_at(plane, 18), rows = number_at(plane, 22);
    if (resolution != dots_a_metre) refuse("Unrecognized printjob resolution (", resolution);
    if (width != native_width) refuse("Incorrect horizontal resolution (", width);
    // The division bounds the claimed rows by the real size before they become an int. It rounds
    // down, so the second comparison is what refuses spare bytes at the end.
    if ((plane.size() - plane_header_size) / native_width != rows || plane.size() != plane_size(int(rows)))
        refuse("Incomplete plane (", rows);
    return int(rows);
}

} // namespace dyesub
