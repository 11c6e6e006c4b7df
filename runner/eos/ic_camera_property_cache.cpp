/*
 * Keeps the last value and the last options reported for each property code and turns them into
 * the maps that the application gets. The setters mark a change even when the value is the same as
 * before, and report gives the whole state, not the difference. No lock guards any of this, so
 * calls from several threads must be kept apart by the caller.
 */
#include "runner/eos/ic_camera_property_cache.h"

#include "runner/eos/ic_canon_codes.h"

#include <algorithm>
#include <array>

namespace {

struct Label {
    quint32 code;
    const char *text;
};
// The order here is the order of adjustableProperties. A code without a row is left out of that
// list, though description still serves it under its number. The image quality rows share one
// text, so only the code tells them apart.
constexpr std::array<Label, 13> labels{{{CanonProperty::Aperture, "光圈"},
                                        {CanonProperty::ShutterSpeed, "快门速度"},
                                        {CanonProperty::Iso, "ISO 感光度"},
                                        {CanonProperty::ExposureCompensation, "曝光补偿"},
                                        {CanonProperty::ExposureMode, "拍摄模式"},
                                        {CanonProperty::DriveMode, "驱动模式"},
                                        {CanonProperty::Metering, "测光模式"},
                                        {CanonProperty::FocusMode, "对焦模式"},
                                        {CanonProperty::WhiteBalance, "白平衡"},
                                        {CanonProperty::ColourTemperature, "色温"},
                                        {CanonProperty::ImageQuality, "图像画质"},
                                        {CanonProperty::ImageQuality2, "图像画质"},
                                        {CanonProperty::ImageQuality3, "图像画质"}}};

QString nameOf(quint32 code) {
    const auto label = std::ranges::find(labels, code, &Label::code);
    return label != labels.end() ? QString(label->text) : "参数 0x" + QString::number(code, 16).toUpper();
}

} // namespace

void ICCameraPropertyCache::setCurrent(quint32 code, quint32 value) {
    // Creates the entry when the code is new, so the value may arrive before the options or after
    // them.
    properties_[code].current = value;
    changed_ = true;
}

void ICCameraPropertyCache::setOptions(quint32 code, const QList<quint32> &values) {
    properties_[code].options = values;
    changed_ = true;
}

QVariant ICCameraPropertyCache::description(quint32 code) const {
    const auto property = properties_.find(code);
    if (property == properties_.end()) return {};
    // Widened to qint64, so that values above 2147483647 stay positive for the application.
    QVariantList options;
    for (const quint32 value : property->options)
        options << qint64(value);
    QVariantMap description{{"code", qint64(code)},
                            {"name", nameOf(code)},
                            {"valueKnown", property->current.has_value()},
                            {"options", options}};
    // A property with options alone is valid: "valueKnown" is false and "current" is missing,
    // rather than a 0 that could pass for a real value.
    if (property->current) description["current"] = qint64(*property->current);
    return description;
}

QVariantList ICCameraPropertyCache::adjustableProperties() const {
    QVariantList known;
    for (const Label &label : labels)
        if (properties_.contains(label.code)) known << description(label.code);
    return known;
}

void ICCameraPropertyCache::setLens(const QString &name) {
    lens_ = name;
    changed_ = true;
}

QVariantMap ICCameraPropertyCache::report() const {
    // The steps don't follow the charge: 5 means 25 percent, 1 means 50. For a step that isn't
    // listed "batteryPercent" is left out.
    static const QMap<quint32, int> batterySteps{{0, 5}, {5, 25}, {1, 50}, {4, 75}, {2, 100}};
    QVariantMap report{{"properties", adjustableProperties()}};
    const auto battery = current(CanonProperty::Battery);
    if (battery && batterySteps.contains(*battery)) report["batteryPercent"] = batterySteps[*battery];
    if (!lens_.isEmpty()) report["lens"] = lens_;
    return report;
}
