#pragma once

#include "base/single_flight.h"
#include "printing/print_driver.h"

#include <QElapsedTimer>
#include <QObject>

// The name that people have given to a recorded job's printer; empty if none is recorded.
QString printerNameOf(const PrintJob &job, const QList<PrinterInfo> &printers);

// Knows the drivers and the printers that they reach.
class PrinterList : public QObject {
    Q_OBJECT

public:
    // Real printers come first on the list, in the drivers' order.
    explicit PrinterList(std::vector<std::unique_ptr<PrintDriver>> drivers);

    // The one that prints on a printer in this mode; null if there is none.
    PrintDriver *driverFor(const QString &printerId, const QString &printMode) const;

    // The paper that a profile will print on, see PrintDriver::resolvePage(). Throws if nothing reaches its printer.
    QCoro::Task<PrinterProfile> resolvePage(PrinterProfile profile) const;

    // The last answers stand for some seconds, unless they are too old for the caller. A driver that can't answer keeps
    // its printers on the list, as offline.
    QCoro::Task<> refresh(std::chrono::milliseconds oldest = std::chrono::seconds(8));
    const QList<PrinterInfo> &printers() const { return printers_; }
    const PrinterInfo *find(const QString &printerId) const { return findPrinter(printerId, printers_); }
    const QString &problem() const { return problem_; } // with the last listing, for the operator

signals:
    void changed();

private:
    QCoro::Task<> ask();

    std::vector<std::unique_ptr<PrintDriver>> drivers_;
    QList<PrinterInfo> printers_;
    QElapsedTimer sinceAnswer_;
    QString problem_;
    SingleFlight<void> asking_;
};
