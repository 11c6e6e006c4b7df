#include "platform/ptp_usb/ptp_device_info.h"

namespace {

class Reader {
public:
    explicit Reader(PtpView bytes) : rest_(bytes) {}

    bool skip(size_t size) {
        if (size > rest_.size()) return false;
        rest_ = rest_.subspan(size);
        return true;
    }
    // A count and that many 16-bit values.
    std::optional<std::vector<uint16_t>> list() {
        if (rest_.size() < 4) return end();
        const size_t count = ptpRead32(rest_, 0);
        skip(4);
        if (count > rest_.size() / 2) return end();
        std::vector<uint16_t> values(count);
        for (size_t i = 0; i < count; ++i)
            values[i] = ptpRead16(rest_, 2 * i);
        skip(2 * count);
        return values;
    }
    // A count and that many 16-bit characters, the last one zero. Camera names are ASCII.
    std::string text() {
        if (rest_.empty()) return {};
        const size_t size = 2 * size_t(rest_[0]);
        if (size + 1 > rest_.size()) return end(), "";
        std::string characters;
        for (size_t i = 0; i + 2 < size; i += 2)
            characters += char(ptpRead16(rest_, 1 + i));
        skip(1 + size);
        return characters;
    }

private:
    std::nullopt_t end() {
        rest_ = {};
        return std::nullopt;
    }
    PtpView rest_;
};

} // namespace

PtpDeviceInfo PtpDeviceInfo::parse(PtpView bytes) {
    PtpDeviceInfo info;
    Reader reader(bytes);
    if (!reader.skip(8)) return info; // versions and the vendor's extension
    reader.text();
    if (!reader.skip(2)) return info; // functional mode
    info.operations = reader.list();
    for (int list = 0; list < 4; ++list) // events, properties, capture formats, image formats
        reader.list();
    info.manufacturer = reader.text();
    info.model = reader.text();
    reader.text(); // firmware
    info.serial = reader.text();
    return info;
}
