#pragma once

#include "printing/panorama/panorama_doors.h"
#include "printing/print_history_store.h"
#include "printing/printer_holds.h"
#include "printing/printer_list.h"

#include <map>

// How the hand-over of an order to its printer ended.
struct DispatchOutcome {
    QString jobId; // empty if no printer took it
    QString error;
    bool cancelled = false;
    bool uncertain = false; // it may print all the same
};

// Brings each recorded job to a printer and follows it to its end. A job is handed over at most once: after a lost
// answer, a crash or a restart the operator decides.
class PrintSubmission : public QObject {
    Q_OBJECT

public:
    // How often the printers are asked about their jobs, and for a place for waiting ones; and how long a tap after an
    // order of more copies counts as the same one.
    struct Pace {
        std::chrono::milliseconds jobs{1200}, printers{3000}, secondTap{1000};
    };
    using SavedProfile = std::function<std::optional<PrinterProfile>(const QString &id)>;
    PrintSubmission(PrintHistoryStore &store, PrinterList &printers, SavedProfile saved, QString iccFolder, Pace pace);

    // A profile for each printer that may print the job. One for "pending:auto" stands for every photo
    // printer: so will the photographer's deliveries print.
    QFuture<DispatchOutcome> start(const PrintJob &job, const QList<PrinterProfile> &profiles, bool turnToFit);

    // The outcome of a job that has not ended yet; nothing for others.
    std::optional<QFuture<DispatchOutcome>> outcomeOf(const QString &recordKey) const;

    // Why the job doesn't go on, and whether it waits for a printer, none of which can take it for now.
    Obstacle obstacleOf(const QString &recordKey) const;
    bool isHeldUp(const QString &recordKey) const;

    // The jobs that no printer has yet, by record key, the next to print first. The operator may change their order;
    // false if a printer has the job.
    QStringList waiting() const { return dispatcher_.waiting(); }
    bool moveToFront(const QString &recordKey) { return dispatcher_.moveToFront(recordKey); }
    bool moveToBack(const QString &recordKey) { return dispatcher_.moveToBack(recordKey); }

    int jobsAt(const QString &printer) const { return dispatcher_.jobsAt(printer); }
    PrinterHolds &holds() { return holds_; }
    const PrinterHolds &holds() const { return holds_; }

    // Ends when the request has been placed; the job ends when its printer confirms it.
    QCoro::Task<> cancel(QString recordKey);

    // What became of a failed, interrupted or uncertain job: if its sheet is out, it is done. Where its printer stands
    // still, it is taken out. Throws as long as the printer is at it.
    QCoro::Task<> settle(QString recordKey);

    // For the program's end: nothing more is handed over, and what stands still at a printer is taken out, or it would
    // come out for strangers.
    void stop();
    bool isStopped() const { return stopped_; }

signals:
    void taken(const PrintJob &job); // by its printer
    void ended(const PrintJob &job);
    void obstaclesChanged();

private:
    struct Run;
    using RunRef = std::shared_ptr<Run>;

    void begin(const QString &recordKey, const QString &printer);
    QCoro::Task<> submit(RunRef run, QString printer);
    QCoro::Task<QString> handOver(RunRef run, PrinterProfile profile, QCoro::Task<> recorded);
    QCoro::Task<PrinterProfile> resolvePage(PrintDriver *driver, PrinterProfile profile, bool mayChange);
    QCoro::Task<bool> returnToQueue(RunRef run, bool isReady = true);
    QCoro::Task<> giveBack(RunRef run, DriverJobState refusal);
    void rest(const QString &printer, Obstacle reason);
    QCoro::Task<> accepted(RunRef run, QString systemJob);
    QCoro::Task<> end(RunRef run, DriverJobState state);
    QCoro::Task<> follow();
    QCoro::Task<> followOne(RunRef run);
    Obstacle obstacleOf(const Run &run) const;
    void applyPrinters();
    void tellObstacles();
    QCoro::Task<> lookForPrinters();
    void work(QCoro::Task<> task);

    PrintHistoryStore &store_;
    PrinterList &printers_;
    const SavedProfile saved_;
    const QString iccFolder_;
    PrintDispatcher dispatcher_;
    PrinterGate gate_;
    PrinterHolds holds_{dispatcher_, gate_};
    PanoramaDoors doors_{dispatcher_, holds_};
    std::map<QString, RunRef> runs_; // by record key
    QTimer jobTimer_, printerTimer_;
    bool following_ = false, stopped_ = false;
    QString problem_; // with the last question about a job
};
