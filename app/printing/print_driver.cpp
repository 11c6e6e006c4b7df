#include "printing/print_driver.h"

QString systemName(const QString &printerId) { return printerId.mid(printerId.indexOf(':') + 1); }

QString printerKey(const QString &printerId) {
    if (printerId == "virtual") return "virtualprinter"; // the built-in profiles call it so
    return systemName(printerId).replace('_', ' ').simplified().toLower();
}

QCoro::Task<DriverJobState> stateAt(PrintDriver &driver, PrintJobRef job) {
    const QString printerId = effectivePrinterId(*job), id = job->id;
    const bool isNamed = !id.startsWith("pj-"); // the printer's answer was put on the record
    QCoro::Task<DriverJobState> asking = isNamed ? driver.jobState(printerId, id) : driver.stateOfOrder(printerId, id);
    DriverJobState state = co_await asking;
    // A new print server gives its numbers again. But our clock may have been wrong when the booth started.
    const bool isOther = job->finishedAt >= job->createdAt && state.takenAt > job->finishedAt;
    if (isOther) state.status = PrintJobStatus::Queued;
    co_return std::move(state);
}

Obstacle PrinterInfo::obstacle() const {
    if (canPrint() || told != Obstacle::None) return told;
    return status == PrinterStatus::PaperOut ? Obstacle::NoPaper
           : status == PrinterStatus::Error  ? Obstacle::Paused
                                             : Obstacle::NotReady;
}

QString printerTypeName(PrinterType type) { return QStringList{"Inkjet", "Dye-Sub", "Laser", "Thermal"}[int(type)]; }

QString printerStatusName(PrinterStatus status) {
    return QStringList{"Ready", "Printing", "Idle", "Paper Out", "Offline", "Error"}[int(status)];
}
