/*
 * Builds the row that a page shows for a setting and turns a chosen index back into a code. Both
 * go through choicesOf, so an index means the same in each: options 3, 5, 3, 8 become 3, 5, 8, and
 * index 2 is 8.
 */
#include "camera_control/param_row.h"

#include <algorithm>

// Each of the camera's choices once, in its order.
static std::vector<qint64> choicesOf(const CameraProperty &property) {
    std::vector<qint64> choices;
    for (const qint64 code : property.options)
        if (!std::ranges::count(choices, code)) choices.push_back(code);
    return choices;
}

ParamRow paramRow(const CameraParams &params, const QString &name, std::optional<qint64> value,
                  const LocaleService &locale, ParamStyle style) {
    ParamRow row{name, camera_param::settingOf(name).icon,
                 value ? paramLabel(locale, name, *value, style) : locale.text("param_unread")};
    const auto choices = choicesOf(params.settings.value(name));
    for (size_t i = 0; i < choices.size(); ++i) {
        row.choices << paramLabel(locale, name, choices[i], style);
        // A value that isn't among the choices still has its label, but the index stays -1.
        if (value == choices[i]) row.index = int(i);
    }
    return row;
}

std::optional<qint64> paramChoice(const CameraParams &params, const QString &name, int index) {
    const auto choices = choicesOf(params.settings.value(name));
    return index >= 0 && index < int(choices.size()) ? std::optional(choices[size_t(index)]) : std::nullopt;
}
