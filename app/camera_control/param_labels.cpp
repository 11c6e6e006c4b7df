/*
 * Turns a setting's code into the text that people read, by the kind of setting: temperatures as
 * they are, modes through the locale, the rest from the setting's own words with a prefix.
 */
#include "camera_control/param_labels.h"

#include "camera_control/camera_params.h"

#include <algorithm>

using namespace camera_param;

QString paramLabel(const LocaleService &locale, const QString &name, qint64 code, ParamStyle style) {
    const Setting &setting = settingOf(name);
    const bool isLong = style == ParamStyle::Long;
    if (setting.kind == Setting::Temperature) return QString("%1 K").arg(code);
    if (setting.kind == Setting::Modes) {
        // Only listed codes have a text of their own; others show the number.
        if (std::ranges::count(setting.values, code, &Value::code))
            return locale.text((isLong ? "param_long_" : "param_") + name + '_' + QString::number(code));
        return isLong ? QString("%1(%2)").arg(setting.sign).arg(code) : locale.text("param_mode", {{"code", code}});
    }
    const QString before = name == aperture ? "f/" : name == iso ? "ISO " : "";
    const QString word = setting.wordFor(code);
    // Has to come before the lookup below, which would otherwise decide what code 0 is called.
    if (isLong && name == aperture && code == 0) return "Av Auto";
    if (!word.isEmpty()) return before + word;
    // Keeps an unknown code readable: 31 ends in "(raw=0x1f)".
    if (isLong) return QString("%1? (raw=0x%2)").arg(name == aperture ? "f/" : setting.sign).arg(quint64(code), 0, 16);
    return name == aperture ? "f/?" : before + locale.text(name == iso ? "param_unknown" : "param_tv_unknown");
}
