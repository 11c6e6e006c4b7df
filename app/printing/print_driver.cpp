#include "printing/print_driver.h"

#include <QRegularExpression>

QString systemName(const QString &printerId) { return printerId.mid(printerId.indexOf(':') + 1); }

static QString plain(QString name) { return name.replace('_', ' ').simplified().toLower(); }

QString printerKey(const QString &printerId) {
    if (printerId == "virtual") return "virtualprinter"; // the built-in profiles call it so
    return plain(systemName(printerId));
}

const PrinterInfo *findPrinter(const QString &printerId, const QList<PrinterInfo> &printers) {
    static const QRegularExpression between("[ .-]+");
    const QString key = printerKey(printerId);
    if (key.isEmpty()) return nullptr;
    const QStringList words = key.split(between, Qt::SkipEmptyParts);
    const auto hasWords = [&](const QString &name) {
        return std::all_of(words.begin(), words.end(), [&](const QString &word) { return name.contains(word); });
    };
    for (const PrinterInfo &printer : printers)
        if (printerKey(printer.id) == key) return &printer;
    if (systemName(printerId).contains('_')) return nullptr; // a queue that has gone
    for (const PrinterInfo &printer : printers)
        if (plain(printer.name) == key || plain(printer.name) == plain(printerId)) return &printer;
    for (const PrinterInfo &printer : printers) // a single word is a queue's own name, which may have gone
        if (key.contains(' ') && hasWords(printerKey(printer.id))) return &printer;
    return nullptr;
}

QCoro::Task<DriverJobState> stateAt(PrintDriver &driver, PrintJobRef job) {
    const QString printerId = effectivePrinterId(*job), id = job->id;
    const bool isNamed = !id.startsWith("pj-"); // the printer's answer was put on the record
    QCoro::Task<DriverJobState> asking = isNamed ? driver.jobState(printerId, id) : driver.stateOfOrder(printerId, id);
    DriverJobState state = co_await asking;
    // A new print server gives its numbers again. But our clock may have been wrong when the booth started.
    const bool isOther = isNamed && job->finishedAt >= job->createdAt && state.takenAt > job->finishedAt;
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
