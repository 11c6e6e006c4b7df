#pragma once

#include "cameras/camera_service.h"
#include "core/page_handle.h"
#include "printing/printer_list.h"

#include <QtQml/qqmlregistration.h>

// How many devices the booth has at hand. The virtual printer is none.
class DeviceSummary : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int cameras READ cameras NOTIFY changed)
    Q_PROPERTY(int printers READ printers NOTIFY changed)

public:
    DeviceSummary(const CameraService &cameras, PrinterList &printers, const PageHandle &page);

    int cameras() const { return int(cameras_.devices().size()); }
    int printers() const;

signals:
    void changed();

private:
    void refreshPrinters();

    const CameraService &cameras_;
    PrinterList &printers_;
};
