#pragma once

#include "base/async.h"
#include "printing/obstacle.h"
#include "printing/print_job.h"

enum class PrinterType { Inkjet, DyeSublimation, Laser, Thermal };
enum class PrinterStatus { Ready, Printing, Idle, PaperOut, Offline, Error };

QString printerTypeName(PrinterType type);
QString printerStatusName(PrinterStatus status);

// A printer as its driver lists it.
struct PrinterInfo {
    QString id; // the driver's name, a colon and the driver's own key
    QString name, manufacturer, location;
    PrinterType type = PrinterType::Inkjet;
    PrinterStatus status = PrinterStatus::Ready;
    Obstacle told = Obstacle::None; // by the printer, where it says more than its status
    bool operator==(const PrinterInfo &) const = default;

    bool isVirtual() const { return isVirtualPrinter(id); }
    bool canPrint() const { return status <= PrinterStatus::Idle; }
    Obstacle obstacle() const; // why it can't
};

// One document on its way to a printer, with the settings of its profile.
struct PrintOrder {
    PrinterProfile profile;
    QString file;                   // an encoded picture or a PDF
    QMap<QString, QString> options; // single ones of the printer's driver, which win over the profile's
    int copies = 1;
    bool autoRotate = false;
    QString jobRef;
};

// One of the settings that a printer's driver offers, in the driver's own words.
struct DriverOption {
    QString name, label, group;
    QStringList choices, labels;
};

// All of them, and what is chosen. No two choices exclude each other.
struct DriverOffer {
    QList<DriverOption> options;
    QMap<QString, QString> chosen; // by the option's name
    DriverPaper paper;
    QSizeF smallestPaperMm, largestPaperMm; // that people may type; empty: none
    QString ticket;                         // the choices as a profile keeps them
};

// How a job that a driver has taken stands.
struct DriverJobState {
    PrintJobStatus status = PrintJobStatus::Printing;
    QString message;                    // why it ended without a print, or what it does
    Obstacle obstacle = Obstacle::None; // why it doesn't go on
    QDateTime takenAt, begunAt;         // by the printer's side; unknown for most
    std::optional<int> completedCopies; // from printers that tell it
    int uncertainUnits = 0;             // sheets that may have been used for nothing
    bool wasUnready = false;            // it ended since the printer could not take it: nothing was sent
    bool hasOnlyWaited = false;         // its turn at the printer has not come, or never did
};

// What a printer itself tells of its paper.
struct PaperReading {
    QString media; // such as "6x8"
    std::optional<int> remaining;
    bool isIdle = false; // nothing is in it, and it could print
    QString message;
    int mostPanels = 0;                 // of a panorama that begins now
    Obstacle obstacle = Obstacle::None; // why it may take none, beside its paper
};

// Nobody knows whether the printer has the job, so it must not be sent again by itself.
struct UncertainPrintError : Problem {
    using Problem::Problem;
};

// The code of a Problem: the printer has got another driver, which doesn't know a profile's settings.
inline const QString outdatedSettings = "native_settings_outdated";

// One way to reach printers. What fails throws a message for the operator.
class PrintDriver {
public:
    virtual ~PrintDriver() = default;

    virtual QString id() const = 0;

    // A driver that prints only some modes of another one's printers stands before it on the list.
    virtual bool serves(const QString &printerId, const QString &) const {
        return printerId.section(':', 0, 0) == id();
    }
    virtual bool laysOutItself() const = 0; // scales, shifts and turns the picture
    virtual QCoro::Task<QList<PrinterInfo>> listPrinters() = 0;

    // The paper that a profile will print on, and whatever the printer needs to print it the same way later.
    virtual QCoro::Task<PrinterProfile> resolvePage(PrinterProfile profile) { co_return profile; }

    // What can be set of a printer, as a ticket has it (or the printer itself), after one more choice.
    virtual QCoro::Task<DriverOffer> offer(QString, QString, QString, QString) {
        throw Problem("虚拟打印机无系统设置");
        co_return DriverOffer();
    }

    virtual QCoro::Task<QString> submit(PrintOrder order) = 0; // the driver's name of the job
    virtual QCoro::Task<DriverJobState> jobState(QString printerId, QString job) = 0;
    virtual QCoro::Task<> cancel(QString printerId,
                                 QString job) = 0; // or the booth's reference, if that is all we know

    // Only while the printer has no work.
    virtual QCoro::Task<PaperReading> readPaper(QString) {
        throw Problem("此打印机不支持读取余量");
        co_return PaperReading();
    }

    // What became of an order whose answer was lost; its status is Queued if the printer never got it.
    virtual QCoro::Task<DriverJobState> stateOfOrder(QString printerId, QString jobRef) = 0;
};

// How a job that the booth has given up stands at its printer; Queued if that never had it.
QCoro::Task<DriverJobState> stateAt(PrintDriver &driver, PrintJobRef job);

// A printer's name without its driver, as the system knows it.
QString systemName(const QString &printerId);

// Printers are matched by name, however a profile or another machine writes it: without the driver, case, "_" and
// extra blanks.
QString printerKey(const QString &printerId);

// The printer that a profile means; null if it isn't there. People have also written what the system says of a printer,
// or words of its name. A name with "_" is a queue's own, and another printer may have other paper.
const PrinterInfo *findPrinter(const QString &printerId, const QList<PrinterInfo> &printers);
