#pragma once

#include "platform/worker_pool/kept_memory.h"

#include <cstdint>
#include <span>
#include <string_view>

// The language of DNP's printers: commands of 32 letters, some with a content behind them. Files and USB carry the
// same.
namespace dyesub {

using Bytes = KeptVector<uint8_t>; // Bytes(n) are undefined
using ByteView = std::span<const uint8_t>;

constexpr size_t command_size = 32;

// `word` and `subcommand` have up to 6 and 16 letters.
Bytes command(std::string_view word, std::string_view subcommand, std::string_view content = {});
Bytes command_with(std::string_view word, std::string_view subcommand, size_t content_size); // which follows

struct Command {
    std::string_view name; // such as "IMAGE YPLANE"
    ByteView whole, content;

    std::string_view text() const { return {reinterpret_cast<const char *>(content.data()), content.size()}; }
};

// Takes the first command off the stream. Throws std::runtime_error if there is no whole one.
Command take_command(ByteView &stream);

// One of a picture's three dyes, as a bitmap: a header, then the rows from the bottom to the top, a byte for each dot.
// 255 is white paper.
constexpr int native_width = 1920;
constexpr size_t plane_header_size = 1088;
constexpr size_t plane_size(int rows) { return plane_header_size + size_t(rows) * native_width; }

Bytes plane_header(int rows);
int rows_of_plane(ByteView plane); // throws std::runtime_error if it is none for this printer

} // namespace dyesub
