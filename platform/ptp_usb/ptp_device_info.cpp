/*
 * Reads the camera's description of itself in its fixed order, storing each wanted field at once
 * so that a cut keeps the earlier ones.
 */
#include "platform/ptp_usb/ptp_device_info.h"

#include "platform/ptp_usb/ptp_data.h"

#include <algorithm>

PtpDeviceInfo PtpDeviceInfo::parse(PtpView bytes) {
    PtpDeviceInfo info;
    PtpDataReader reader(bytes);
    try {
        reader.readBytes(8); // versions and the vendor's extension
        reader.readText();
        reader.read16(); // functional mode
        const auto operations = reader.readList(2);
        info.operations.emplace(operations.begin(), operations.end());
        // Their lengths vary, so they must be read through to reach the names behind them.
        for (int list = 0; list < 4; ++list) // events, properties, capture formats, image formats
            reader.readList(2);
        info.manufacturer = reader.readText();
        info.model = reader.readText();
        reader.readText(); // firmware
        info.serial = reader.readText();
    } catch (const PtpDataReader::TooShort &) {
    }
    return info;
}

bool PtpDeviceInfo::offers(uint16_t operation) const {
    // Also false when the answer broke off before the list of operations was complete.
    return operations && std::ranges::find(*operations, operation) != operations->end();
}
