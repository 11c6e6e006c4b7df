#pragma once

#include "cameras/core/camera_types.h"
#include "core/navigator.h"
#include "printing/printer_list.h"

#include <QtQml/qqmlregistration.h>

// One line of the workbench's status card. Whoever adds it says how its thing stands, and connects what tells news to
// `changed`.
class StatusTileModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString icon MEMBER icon_ CONSTANT)
    Q_PROPERTY(QString name READ name NOTIFY changed) // of the device itself; empty: the text of `nameKey`
    Q_PROPERTY(QString nameKey READ nameKey NOTIFY changed)
    Q_PROPERTY(QString statusKey READ statusKey NOTIFY changed)
    Q_PROPERTY(bool ready READ isReady NOTIFY changed)

public:
    struct State {
        QString name, nameKey, statusKey;
        bool isReady = false;
        bool operator==(const State &) const = default;
    };

    StatusTileModel(Navigator &navigator, const QString &icon, const QString &route, std::function<State()> read)
        : navigator_(navigator), icon_(icon), route_(route), read_(std::move(read)) {}

    QString name() const { return read_().name; }
    QString nameKey() const { return read_().nameKey; }
    QString statusKey() const { return read_().statusKey; }
    bool isReady() const { return read_().isReady; }
    Q_INVOKABLE void open() { navigator_.openRoute(route_); }

signals:
    void changed();

private:
    Navigator &navigator_;
    const QString icon_, route_;
    const std::function<State()> read_;
};

// A proper camera at a cable is named before a webcam, and what is there before what was pulled.
StatusTileModel::State cameraState(const CameraList &cameras);
StatusTileModel::State printerState(const PrinterList &list);
