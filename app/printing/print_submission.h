#pragma once

#include "printing/print_dispatcher.h"
#include "printing/print_history_store.h"
#include "printing/printer_gate.h"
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
    PrintSubmission(PrintHistoryStore &store, PrinterList &printers, QString iccFolder, Pace pace);

    // A profile for each printer that may print the job. One for "pending:auto" stands for every photo
    // printer: so will the photographer's deliveries print.
    QFuture<DispatchOutcome> start(const PrintJob &job, const QList<PrinterProfile> &profiles, bool turnToFit);

    // The outcome of a job that has not ended yet; nothing for others.
    std::optional<QFuture<DispatchOutcome>> outcomeOf(const QString &recordKey) const;

    // Whether the job waits for a printer, none of which can take it for now.
    bool isHeldUp(const QString &recordKey) const;

    // The jobs that no printer has yet, by record key, the next to print first. The operator may change their order;
    // false if a printer has the job.
    QStringList waiting() const { return dispatcher_.waiting(); }
    bool moveToFront(const QString &recordKey) { return dispatcher_.moveToFront(recordKey); }
    bool moveToBack(const QString &recordKey) { return dispatcher_.moveToBack(recordKey); }

    // The same, and it will go on waiting until the staff have looked after the printer.
    bool needsStaff(const QString &recordKey) const;

    // Why a printer gets no job, empty if it may get one, and how many it has. By its key.
    QString holdOf(const QString &printer) const { return holds_.value(printer).value(0); }
    int jobsAt(const QString &printer) const { return dispatcher_.jobsAt(printer); }

    // Ends when the request has been placed; the job ends when its printer confirms it.
    QCoro::Task<> cancel(QString recordKey);

    // After the operator has looked at the prints of a failed, interrupted or uncertain job: makes sure that its
    // printer does not print it later. Throws if it may.
    QCoro::Task<> settle(QString recordKey);

    // A held printer gets no further job until somebody has looked after it. The reason is for people; each hold needs
    // its release.
    void hold(const QString &printer, const QString &reason);
    void release(const QString &printer, const QString &reason);

    // After a panorama that may lie half printed its printer is held until somebody has looked, also after a restart.
    // With `known` false it isn't known yet which ones are, and no DS620 gets a job.
    void holdForReview(const QString &printer, const QString &reason);
    void endReview(const QString &printer);
    void setReviewsKnown(bool known);
    QString reviewOf(const QString &printer) const { return reviews_.value(printer); } // the reason, or empty

    // For a question to an idle printer: it gets no job until it is left. False if it has one.
    bool occupy(const QString &printer) { return dispatcher_.occupy(questionTo(printer), printer); }
    void leave(const QString &printer) { dispatcher_.finish(questionTo(printer)); }

    // For the program's end: nothing more is handed over.
    void stop();

signals:
    void taken(const PrintJob &job); // by its printer
    void ended(const PrintJob &job);
    void reviewNeeded(const QString &printer, const QString &reason); // empty: it is over

private:
    static QString questionTo(const QString &printer) { return "question to " + printer; }

    struct Run;
    using RunRef = std::shared_ptr<Run>;

    void begin(const QString &recordKey, const QString &printer);
    QCoro::Task<> submit(RunRef run, QString printer);
    QCoro::Task<QString> handOver(RunRef run, PrinterProfile profile, QCoro::Task<> recorded);
    QCoro::Task<bool> returnToQueue(RunRef run);
    QCoro::Task<> accepted(RunRef run, QString systemJob);
    QCoro::Task<> end(RunRef run, DriverJobState state);
    QCoro::Task<> follow();
    QCoro::Task<> followOne(RunRef run);
    QString hindrance(const Run &run) const;
    bool canTakeJobs(const PrinterInfo &printer) const;
    void applyPrinters();
    QCoro::Task<> lookForPrinters();
    void work(QCoro::Task<> task);

    PrintHistoryStore &store_;
    PrinterList &printers_;
    const QString iccFolder_;
    PrintDispatcher dispatcher_;
    PrinterGate gate_;
    QHash<QString, QStringList> holds_; // their reasons, by printer
    std::map<QString, RunRef> runs_;    // by record key
    QTimer jobTimer_, printerTimer_;
    QHash<QString, QString> reviews_; // why somebody must look after a printer
    bool reviewsKnown_ = true;
    bool following_ = false, stopped_ = false;
    QString problem_; // with the last question about a job
};
