/*
 * Holds only references to the hub and the printer list, which must outlive it, and one flag for a
 * running search.
 */
#pragma once

#include "cameras/camera_hub.h"
#include "core/page_handle.h"
#include "printing/printer_list.h"

#include <QtQml/qqmlregistration.h>

// Which devices the booth has at hand, by name. The virtual printer is none.
class DeviceSummary : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QStringList cameras READ cameras NOTIFY changed)
    Q_PROPERTY(QStringList printers READ printers NOTIFY changed)
    Q_PROPERTY(bool searching READ isSearching NOTIFY changed)

public:
    DeviceSummary(CameraHub &cameras, PrinterList &printers, const PageHandle &page);

    QStringList cameras() const;
    QStringList printers() const;
    bool isSearching() const { return searching_; }
    Q_INVOKABLE void rescan();

signals:
    void changed();

private:
    // Run by the page's timer. It leaves searching_ alone, so the regular refresh does not look
    // like a search.
    void refreshPrinters();
    // The search behind rescan(): cameras first, then printers.
    QCoro::Task<> look();

    CameraHub &cameras_;
    PrinterList &printers_;
    bool searching_ = false;
};
