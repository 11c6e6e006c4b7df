/*
 * Names the photo settings that cameras share and puts their raw numbers into the words of
 * photographers. of() picks the property codes for a brand, describe() takes what a camera told
 * about one of them, and labelOf() writes each value by the rule of its code. Nothing is kept
 * between calls.
 */
#include "ptp/ptp_settings.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint16_t aperture = 0x5007, exposureTime = 0x500D, exposureIndex = 0x500F, whiteBalance = 0x5005;
constexpr uint16_t sonyIso = 0xD21E, sonyShutter = 0xD20D;

QString timeOf(double seconds) {
    return seconds >= 0.3 ? QString::number(seconds, 'g', 3) + " s" : "1/" + QString::number(std::round(1 / seconds));
}

// It comes as whole tenths of a millisecond, which are 62 for 1/160 s.
QString timeOfTenths(qint64 tenths) {
    constexpr int usual[] = {100, 125,  160,  180,  200,  250,  320,  350,  400,  500,  640, 750,
                             800, 1000, 1250, 1600, 2000, 2500, 3200, 4000, 5000, 6400, 8000};
    // The distance counts in the same tenths: 62 lies 0.5 from 1/160, which is 62.5, and is taken
    // for it. 166 lies 66 from 1/100, the nearest here, and goes on to timeOf() as 0.0166 s, which
    // gives 1/60.
    const auto error = [tenths](int fraction) { return std::abs(10000.0 / fraction - double(tenths)); };
    const int nearest = *std::ranges::min_element(usual, {}, error);
    return error(nearest) < 1 ? "1/" + QString::number(nearest) : timeOf(double(tenths) / 10000);
}

} // namespace

QList<PtpSetting> PtpSetting::of(PtpBrand brand) {
    if (brand == PtpBrand::canon) return {};
    const bool isSony = brand == PtpBrand::sony;
    return {{"iso", isSony ? sonyIso : exposureIndex},
            {"av", aperture},
            {"tv", isSony ? sonyShutter : exposureTime},
            {"wb", whiteBalance}};
}

// The texts are those of the common settings.
static QString keyOfLight(qint64 value) {
    static const QHash<qint64, QString> keys{{1, "param_wb_preset"}, {2, "param_wb_0"}, {4, "param_wb_1"},
                                             {5, "param_wb_4"},      {6, "param_wb_3"}, {7, "param_wb_5"}};
    return keys.value(value);
}

QString PtpSetting::labelOf(qint64 value) const {
    const QString plain = QString::number(value);
    switch (code) {
    case aperture:
        // In hundredths: 560 becomes f/5.6.
        return "f/" + QString::number(double(value) / 100);
    case exposureTime:
        return value > 0 && value < 0xFFFFFFF0 ? timeOfTenths(value) : plain;
    case sonyShutter: { // a fraction
        // The upper 16 bits stand over the lower: 0x000100A0 is 1 over 160. A half that is zero
        // gives B, so nothing is divided by zero.
        const auto above = double(value >> 16 & 0xFFFF), below = double(value & 0xFFFF);
        return above > 0 && below > 0 ? timeOf(above / below) : "B";
    }
    case sonyIso:
        // Only the lower 24 bits count: 0x01000064 reads as 100.
        return (value & 0xFFFFFF) == 0xFFFFFF ? "AUTO" : QString::number(value & 0xFFFFFF);
    case exposureIndex:
        return value == 0xFFFF ? "AUTO" : plain;
    case whiteBalance:
        return "0x" + QString::number(value, 16);
    default:
        return plain;
    }
}

BrandParam PtpSetting::describe(const PtpPropDesc &told) const {
    BrandParam param{.name = name, .current = qint64(told.current), .isWritable = told.isWritable};
    for (const uint64_t value : told.values)
        param.options << BrandParam::Option{qint64(value), labelOf(qint64(value)),
                                            code == whiteBalance ? keyOfLight(qint64(value)) : QString()};
    return param;
}
