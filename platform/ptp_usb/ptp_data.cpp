/*
 * Decodes the data sets a camera sends, and encodes single values for it. The parsers walk through
 * their bytes with a PtpDataReader, whose reads all go through readBytes, so one bounds check
 * there covers them. Fields are stored as they are read, which is why a parser that catches
 * TooShort can still return what came before the cut.
 */
#include "platform/ptp_usb/ptp_data.h"

#include <algorithm>
#include <array>

PtpView PtpDataReader::readBytes(size_t size) {
    // Checked before anything is consumed, so a failed read leaves the position where it was.
    if (size > rest_.size()) throw TooShort();
    const PtpView bytes = rest_.first(size);
    rest_ = rest_.subspan(size);
    return bytes;
}

uint64_t PtpDataReader::readNumber(size_t size) {
    uint64_t number = 0;
    const PtpView bytes = readBytes(size);
    for (size_t i = 0; i < size; ++i)
        number |= uint64_t(bytes[i]) << 8 * i;
    return number;
}

std::vector<uint32_t> PtpDataReader::readList(size_t valueSize) {
    const size_t count = read32();
    // Compared before the allocation, so that a wrong count can't demand gigabytes. Dividing
    // avoids the overflow that count times valueSize could have.
    if (count > left() / valueSize) throw TooShort();
    std::vector<uint32_t> values(count);
    for (uint32_t &value : values)
        value = uint32_t(readNumber(valueSize));
    return values;
}

// A count and that many 16-bit characters, the last one zero.
std::string PtpDataReader::readText() {
    const size_t count = read8();
    const PtpView characters = readBytes(2 * count);
    std::string text;
    // Leaves out the closing zero: a count of 5 gives four characters. Written as i + 1 < count,
    // it also holds for a count of 0, where count - 1 would wrap around.
    for (size_t i = 0; i + 1 < count; ++i) {
        const uint16_t character = ptpRead16(characters, 2 * i);
        text += character < 0x80 ? char(character) : '?';
    }
    return text;
}

PtpEvent PtpEvent::parse(PtpView container) { return {PtpContainer::parse(container).code, ptpParameters(container)}; }

size_t PtpType::size(uint16_t type) {
    constexpr std::array<size_t, 9> sizes{4, 1, 1, 2, 2, 4, 4, 8, 8};
    return type < sizes.size() ? sizes[type] : 4;
}

PtpBytes PtpType::encode(uint16_t type, int64_t value) {
    PtpBytes bytes(size(type));
    // Lowest byte first, cut to the type's size: 300 as Uint16 becomes 0x2C 0x01.
    for (size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = uint8_t(value >> 8 * i);
    return bytes;
}

PtpPropDesc PtpPropDesc::parse(PtpView bytes) {
    PtpDataReader reader(bytes);
    reader.read16(); // the property's own code
    // Read outside the try block, so a set that ends here throws. The braces evaluate in order,
    // which the reading position relies on.
    PtpPropDesc property{.dataType = reader.read16(), .isWritable = reader.read8() == 1};
    const bool isNumber = property.dataType >= 1 && property.dataType <= 8;
    // The size of other values isn't known here, so nothing behind them could be found; only type
    // and writability are returned.
    if (!isNumber) return property;
    const size_t size = PtpType::size(property.dataType);
    try {
        reader.readNumber(size); // the factory's value
        property.current = reader.readNumber(size);
        constexpr uint8_t choices = 2;
        // Any other form, such as a range, leaves the list of values empty.
        if (reader.read8() != choices) return property;
        for (uint16_t count = reader.read16(); count > 0; --count)
            property.values.push_back(reader.readNumber(size));
    } catch (const PtpDataReader::TooShort &) {
    }
    return property;
}

PtpObjectInfo PtpObjectInfo::parse(PtpView bytes) {
    PtpObjectInfo info;
    PtpDataReader reader(bytes);
    try {
        reader.read32(); // storage
        info.format = reader.read16();
        reader.read16(); // protection
        info.size = reader.read32();
        constexpr size_t pictureAndPlace = 40;
        // Skipped as a block, which puts the name at byte 12 + 40 = 52.
        reader.readBytes(pictureAndPlace);
        info.fileName = reader.readText();
    } catch (const PtpDataReader::TooShort &) {
    }
    return info;
}

bool PtpObjectInfo::isJpeg() const {
    constexpr uint16_t exif = 0x3801, jfif = 0x3808;
    std::string name = fileName;
    // The cast matters because std::tolower is undefined for negative values, which a plain char
    // may hold.
    std::ranges::transform(name, name.begin(), [](char letter) { return char(std::tolower(uint8_t(letter))); });
    return format == exif || format == jfif || name.ends_with(".jpg") || name.ends_with(".jpeg");
}

PtpView jpegIn(PtpView bytes) {
    constexpr std::array<uint8_t, 3> start{0xFF, 0xD8, 0xFF};
    constexpr size_t longestHeader = 4096;
    const auto head = bytes.first(std::min(bytes.size(), longestHeader));
    const auto found = std::ranges::search(head, start).begin();
    // The view points into the caller's bytes and is valid only as long as they are.
    return found == head.end() ? PtpView() : bytes.subspan(size_t(found - head.begin()));
}
