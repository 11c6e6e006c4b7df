#pragma once

#include "base/async.h"

#include <QList>
#include <optional>

// A change of one setting, from the code that the camera had when it was planned.
struct ParamStep {
    QString name;
    int from = 0, to = 0;
    bool operator==(const ParamStep &) const = default;
};

// The way to one camera.
struct ParamAccess {
    std::function<QCoro::Task<std::optional<qint64>>(const QString &name)> read;
    std::function<QCoro::Task<bool>(const QString &name, qint64 code)> write; // false: the camera kept its own
    std::function<bool()> isCurrent;                                          // it is still the same session
};

// Writes the steps one after another and reads each back. When one fails, those before it are taken back in reverse
// order, as long as it is still the same camera, and this throws.
QCoro::Task<> applyParamPlan(ParamAccess camera, QList<ParamStep> steps);

// How a camera gets this colour temperature: by its mode for that, and the value. Throws with what is wrong.
QList<ParamStep> buildKelvinPlan(int kelvin, std::optional<qint64> whiteBalance, std::optional<qint64> present,
                                 const std::vector<qint64> &whiteBalances);
constexpr bool isKelvin(int value) { return value >= 2500 && value <= 10000 && value % 100 == 0; }
