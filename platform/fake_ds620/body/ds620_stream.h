#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

// What the printer won't do, and why.
struct Ds620Refusal : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct Ds620Command {
    std::string name; // such as "INFO STATUS"
    std::vector<uint8_t> payload;
    bool hasPayload = false;

    int number() const; // of eight digits, or of seven and a carriage return
};

// Puts commands together from bytes, however they are cut on their way. Reads no header that isn't exactly right.
class Ds620Stream {
public:
    void add(std::span<const uint8_t> bytes) { bytes_.insert(bytes_.end(), bytes.begin(), bytes.end()); }
    std::optional<Ds620Command> next();
    bool isInsideCommand() const { return !bytes_.empty(); }
    void clear() { bytes_.clear(); }

private:
    std::vector<uint8_t> bytes_;
};
