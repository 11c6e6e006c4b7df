#pragma once

#include "cameras/core/camera_types.h"

#include <QHash>

// What a photographer sets at an EOS body, by the names that all of this room and the log use. Values are the camera's
// codes: of aperture, shutter speed and ISO, eight codes are a stop, and 0 leaves the choice to the camera.
namespace camera_param {

inline const QString aperture = "av", shutterSpeed = "tv", iso = "iso", whiteBalance = "wb", focus = "af",
                     kelvin = "kelvin";
constexpr int autoWhiteBalance = 0, kelvinMode = 9; // of the white balance

quint32 eosCode(const QString &name); // as a PTP property
// For a camera that tells a value and no choices, as some do in live view.
std::vector<qint64> fixedChoices(const QString &name);
// The camera's own word for an aperture, a speed or an ISO, such as "5.6", "1/125s" or "400"; empty: unknown.
QString wordFor(const QString &name, qint64 code);

} // namespace camera_param

// One reading of a camera's settings, by name.
struct CameraParams {
    QHash<QString, CameraProperty> settings;

    std::optional<qint64> value(const QString &name) const { return settings.value(name).current; }
    std::vector<qint64> choices(const QString &name) const { return settings.value(name).options; }
    bool isAvailable() const; // it has told any but the colour temperature
    bool operator==(const CameraParams &) const = default;
};
