#pragma once

#include "cameras/core/camera_types.h"

#include <QHash>
#include <span>

// What a photographer sets at an EOS body, by the names that all of this room and the log use. Values are the camera's
// codes: of aperture, shutter speed and ISO, eight codes are a stop, and 0 leaves the choice to the camera.
namespace camera_param {

inline const QString aperture = "av", shutterSpeed = "tv", iso = "iso", whiteBalance = "wb", focus = "af",
                     kelvin = "kelvin";
constexpr int autoWhiteBalance = 0, kelvinMode = 9; // of the white balance

struct Value {
    int code;
    const char *word = ""; // the camera's own, such as "5.6", "1/125s" or "400"; modes have ours
};

// All that this room knows of a setting.
struct Setting {
    enum Kind { Steps, Modes, Temperature };
    QString name, icon;
    const char *sign; // as photographers write it
    Kind kind;
    quint32 eosCode; // as a PTP property
    // By which cameras know it that can't tell all at once, and the code to write it by if none of these answers.
    QList<quint32> otherCodes;
    quint32 guessedCode;
    std::span<const Value> values = {};
    std::span<const Value> moreValues = {}; // thirds of a stop that have the rounded word of the half beside them

    std::vector<qint64> usualChoices() const; // for a camera that tells a value and no choices, as in live view
    QString wordFor(qint64 code) const;       // empty: unknown
};
const QList<Setting> &settings();
const Setting &settingOf(const QString &name);
QStringList namesOf(Setting::Kind kind);

inline QString wordFor(const QString &name, qint64 code) { return settingOf(name).wordFor(code); }

} // namespace camera_param

// One reading of a camera's settings, by name.
struct CameraParams {
    QHash<QString, CameraProperty> settings;

    std::optional<qint64> value(const QString &name) const { return settings.value(name).current; }
    std::vector<qint64> choices(const QString &name) const { return settings.value(name).options; }
    bool isAvailable() const; // it has told any, not only the colour temperature
    bool operator==(const CameraParams &) const = default;
};
