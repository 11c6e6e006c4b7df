#include "ptp/eos_property_codes.h"

#include <QHash>

std::optional<quint32> toEosPropertyCode(quint32 code) {
    static const QHash<quint32, quint32> codes{
        {5, 0xD101},     {0x405, 0xD101},  {0x5006, 0xD101}, // aperture
        {6, 0xD102},     {0x406, 0xD102},  {0x5005, 0xD102}, // shutter speed
        {3, 0xD103},     {0x402, 0xD103},  {0x5003, 0xD103}, // ISO
        {7, 0xD104},                                         // exposure compensation
        {0x400, 0xD105},                                     // exposure mode
        {0x106, 0xD109}, {0x5004, 0xD109},                   // white balance; 8 and 0x403 mean battery and metering
        {9, 0xD10A},     {0x107, 0xD10A},  {0x40B, 0xD10A},  // colour temperature
    };
    if (code >= 0xD100 && code <= 0xD1FF) return code;
    const auto known = codes.find(code);
    return known == codes.end() ? std::nullopt : std::optional(*known);
}
