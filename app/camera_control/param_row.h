#pragma once

#include "camera_control/camera_params.h"
#include "camera_control/param_labels.h"

#include <QtQml/qqmlregistration.h>

// One setting with the choices that the camera offers now, as a page shows it.
struct ParamRow {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString icon MEMBER icon)
    Q_PROPERTY(QString value MEMBER value)
    Q_PROPERTY(QStringList choices MEMBER choices)
    Q_PROPERTY(int index MEMBER index) // of the value among them; -1: it is none of them

public:
    QString name, icon, value;
    QStringList choices;
    int index = -1;

    bool operator==(const ParamRow &) const = default;
};

// `value` stands in for what the camera has told, while a change is on its way.
ParamRow paramRow(const CameraParams &params, const QString &name, std::optional<qint64> value,
                  const LocaleService &locale, ParamStyle style = ParamStyle::Short);

// The code behind a row's choice; nothing if there is none.
std::optional<qint64> paramChoice(const CameraParams &params, const QString &name, int index);
