#include "camera_control/param_labels.h"

#include "camera_control/camera_params.h"

#include <algorithm>

QString paramLabel(const LocaleService &locale, const QString &name, qint64 code, ParamStyle style) {
    const bool isLong = style == ParamStyle::Long;
    const auto isUnknown = [&](const char *start) {
        return QString("%1 (raw=0x%2)").arg(start).arg(quint64(code), 0, 16);
    };
    const QString word = camera_param::wordFor(name, code);
    if (name == camera_param::aperture) {
        if (word.isEmpty()) return isLong ? isUnknown("f/?") : "f/?";
        return isLong && code == 0 ? "Av Auto" : "f/" + word;
    }
    if (name == camera_param::shutterSpeed) {
        if (!word.isEmpty()) return word;
        return isLong ? isUnknown("Tv?") : locale.text("param_tv_unknown");
    }
    if (name == camera_param::iso) {
        if (!word.isEmpty()) return "ISO " + word;
        return isLong ? isUnknown("ISO?") : "ISO " + locale.text("param_unknown");
    }
    if (name == camera_param::kelvin) return QString("%1 K").arg(code);
    const auto known = camera_param::fixedChoices(name);
    if (std::ranges::count(known, code))
        return locale.text((isLong ? "param_long_" : "param_") + name + '_' + QString::number(code));
    return isLong ? QString("%1(%2)").arg(name.toUpper()).arg(code) : locale.text("param_mode", {{"code", code}});
}
