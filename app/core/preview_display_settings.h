#pragma once

#include "platform/preferences/preferences_store.h"

#include <QObject>

// How the screens draw the live picture. Photos, templates and prints don't change with it.
class PreviewDisplaySettings : public QObject {
    Q_OBJECT

public:
    enum Scale { Auto, Fill, Complete };
    Q_ENUM(Scale)
    enum Rotation { Source, Clockwise, UpsideDown, CounterClockwise }; // as many quarter turns
    Q_ENUM(Rotation)

    explicit PreviewDisplaySettings(PreferencesStore &store) : store_(store) {}

    QCoro::Task<> load();
    Scale scale() const { return scale_; }
    Rotation rotation() const { return rotation_; }

    // Throw if the choice can't be saved; then the old one stands.
    QCoro::Task<> setScale(Scale scale);
    QCoro::Task<> setRotation(Rotation rotation);

signals:
    void changed();

private:
    PreferencesStore &store_;
    Scale scale_ = Auto;
    Rotation rotation_ = Source;
};
