/*
 * Cuts the bytes a host sends into commands: a header of 32 bytes, then as many payload bytes as
 * the header says. Bytes wait in bytes_ until next() finds a whole command at their front and
 * takes it off, so one add() may call for several next(). Anything malformed throws Ds620Refusal
 * and empties the buffer.
 */
#include "platform/fake_ds620/body/ds620_stream.h"

#include "platform/fake_ds620/body/dye_sheet.h"

#include <algorithm>

static bool isDigits(std::string_view text) {
    return !text.empty() && std::ranges::all_of(text, [](char letter) { return letter >= '0' && letter <= '9'; });
}

// A word of capitals, and blanks behind it.
static std::string readWord(std::string_view field) {
    const std::string_view word = field.substr(0, field.find(' '));
    const bool isWord = std::ranges::all_of(word, [](char letter) {
        return (letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9') || letter == '_';
    });
    if (word.empty() || !isWord || field.find_first_not_of(' ', word.size()) != field.npos)
        throw Ds620Refusal("a header's words are letters, filled up with blanks");
    return std::string(word);
}

int Ds620Command::number() const {
    std::string_view digits(reinterpret_cast<const char *>(payload.data()), payload.size());
    // "0000001\r" gives 1 here, while "00000001" is refused for CNTRL QTY. Eight digits stay far
    // below the limit of an int.
    if (name == "CNTRL QTY" && digits.ends_with('\r')) digits.remove_suffix(1);
    if (payload.size() != 8 || !isDigits(digits) || (name == "CNTRL QTY" && digits.size() != 7))
        throw Ds620Refusal(name + " wants a number of eight characters");
    return std::stoi(std::string(digits));
}

std::optional<Ds620Command> Ds620Stream::next() try {
    constexpr size_t headerSize = 32;
    if (bytes_.size() < headerSize) return {};
    const std::string_view header(reinterpret_cast<const char *>(bytes_.data()), headerSize);
    if (!header.starts_with("\x1BP")) throw Ds620Refusal("no command begins here");

    Ds620Command command{readWord(header.substr(2, 6)) + " " + readWord(header.substr(8, 16))};
    const std::string_view length = header.substr(24);
    // Eight blanks mean no payload, "00000000" means an empty one; hasPayload keeps the two apart.
    command.hasPayload = length != "        ";
    if (command.hasPayload && !isDigits(length)) throw Ds620Refusal(command.name + " has no proper length");
    const size_t size = command.hasPayload ? std::stoul(std::string(length)) : 0;
    if (size > Ds620Panel::planeSize) throw Ds620Refusal(command.name + " is too long");
    // Nothing has been taken off yet, so the same header is read again when more bytes are in.
    if (bytes_.size() < headerSize + size) return {};

    const auto start = bytes_.begin() + headerSize, end = start + ptrdiff_t(size);
    command.payload.assign(start, end);
    bytes_.erase(bytes_.begin(), end);
    return command;
} catch (const Ds620Refusal &) {
    bytes_.clear(); // nobody knows where the next one begins
    throw;
}
