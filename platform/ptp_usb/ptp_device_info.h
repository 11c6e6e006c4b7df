#pragma once

#include "platform/ptp_usb/ptp_container.h"

#include <optional>
#include <string>
#include <vector>

// What a camera tells about itself (GetDeviceInfo). Of an answer that was cut short, what came before the cut.
struct PtpDeviceInfo {
    std::optional<std::vector<uint16_t>> operations;
    std::string manufacturer;
    std::string model;
    std::string serial;

    static PtpDeviceInfo parse(PtpView bytes);
    bool offers(uint16_t operation) const;
};
