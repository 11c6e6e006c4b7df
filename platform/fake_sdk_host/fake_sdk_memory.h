#pragma once

#include <QJsonObject>
#include <QString>

// What the camera and its surroundings remember while the program that drives it crashes and starts anew: a small file
// for each booth that runs.
class FakeSdkMemory {
public:
    explicit FakeSdkMemory(const QString &name);

    qint64 value(const QString &name) const { return qint64(values_.value(name).toDouble()); }
    void set(const QString &name, qint64 value);

private:
    const QString path_;
    QJsonObject values_;
};
