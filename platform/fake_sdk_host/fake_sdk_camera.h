#pragma once

#include "platform/fake_eos_camera/fake_eos_pictures.h"

#include <QJsonArray>
#include <QJsonObject>

// A scripted camera as its maker's software shows it: settings with the body's own choices, and pictures that follow
// them.
class FakeSdkCamera {
public:
    FakeSdkCamera(const QString &photoFolder, int firstNumber, const FakeEosLight &light);

    QByteArray shoot() { return pictures_.shoot(gain()); }
    QByteArray liveFrame() { return pictures_.liveFrame(gain()); }

    QJsonArray parameters() const;
    QJsonObject setParameter(const QString &name, int value); // throws std::runtime_error when it refuses

private:
    struct Parameter {
        QString name;
        int code;
        int current;
        QList<std::pair<int, QString>> options;
    };

    bool isWritable(const Parameter &parameter) const;
    int current(const QString &name) const;
    QJsonObject describe(const Parameter &parameter) const;
    FakeEosGain gain() const;

    FakeEosPictures pictures_;
    const FakeEosLight light_;
    QList<Parameter> parameters_;
};
