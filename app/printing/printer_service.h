#pragma once

#include "photos/photo_number.h"
#include "printing/icc/icc_profile_store.h"
#include "printing/print_places.h"
#include "printing/print_submission.h"

struct PrintRequest {
    QByteArray image;
    QString storedPicture;          // the image's name in the history, if it is there already
    QList<PrinterProfile> profiles; // one for each printer that may print it; the first says how many copies
    QString templateName;           // a template's print turns to fit the paper
    QString templateId;             // says later how it prints again; empty: made from none
    QString sessionRef;
    QStringList sourceRefs;           // the capture tasks that the photo was made from
    std::optional<PhotoNumber> photo; // where it is known; else the picture is asked
    QFuture<QString> file;            // see PrintJob::photoFile; it may be stored later
    QString eventId, eventName;       // empty: the present event
    PrintJobRef reprintOf;
    bool takesItsPlace = false; // that one failed, and is ordered anew: once
    PrintPlaceRef place;
};

struct SubmissionReceipt {
    QString jobId;       // of the first copy
    QStringList records; // the new jobs' record keys
    QFuture<DispatchOutcome> outcome;
    bool orderedBefore = false; // nothing new prints: this is the old order
    bool isHeldUp = false;      // it prints later: no printer can take it for now
    bool needsStaff = false;    // before that, somebody has to look after the printer
};

// What is noted at the photos that a print was made from.
enum class PrintMark { Submitted, Completed, Failed };

struct PrintCancelled : Problem {
    PrintCancelled() : Problem("打印已取消") {}
};

// The one way to paper: every print of the booth passes here. An order becomes one recorded job for each copy before
// anything prints, and the same photo ordered twice prints once.
class PrinterService : public QObject {
    Q_OBJECT

public:
    // What printing needs to know from the rooms around it.
    struct Event {
        QString id, name;
        int printedBefore = 0; // copies counted before there were records
    };
    struct Surroundings {
        // The present one if there is no id.
        std::function<Event(const QString &id)> event = [](const QString &id) { return Event{id, {}, 0}; };
        std::function<QCoro::Task<std::optional<PhotoNumber>>(QByteArray image, QString eventId)> identify =
            [](QByteArray, QString) -> QCoro::Task<std::optional<PhotoNumber>> { co_return std::nullopt; };
        std::function<void()> refuseDuringUpdate = [] {}; // throws
        PrintSubmission::SavedProfile savedProfile = [](const QString &) { return std::optional<PrinterProfile>(); };
        QString iccFolder; // see IccProfileStore
    };

    PrinterService(PrintHistoryStore &store, PrinterList &printers, Surroundings surroundings,
                   PrintSubmission::Pace pace = {});

    // Throws only if no job came of it; what fails later is in the outcome.
    QCoro::Task<SubmissionReceipt> submitPrint(PrintRequest request);

    // A photo that was received earlier, such as before a restart, goes before those that came after it.
    PrintPlaceRef reservePlace(const QString &title, int copies,
                               const QDateTime &receivedAt = QDateTime::currentDateTime());
    void releasePlace(const PrintPlaceRef &place) { places_.release(place); }
    QCoro::Task<> showPhoto(PrintPlaceRef place, QByteArray photo) { return places_.showPhoto(place, photo); }

    // Makes the first print faster.
    QCoro::Task<> warmUp();

    // For the start: a printer that is printing finishes what it has from before, which counts then. What stands still
    // is taken out.
    QCoro::Task<> takeOutForgotten();

    // The queue's list, newest first: places, then jobs that the operator has not removed. Of one event, or of all.
    std::vector<PrintJobRef> jobs() const;
    std::vector<PrintJobRef> jobsOf(const QString &eventId) const;

    // Jobs that no printer has yet, by record key, the next to print first. These may be moved, and photos that are
    // still being prepared. One that has gone to a printer keeps its place: then move() answers false.
    QStringList waiting() const { return submission_.waiting(); }
    bool canMove(const QString &recordKey) const;
    bool move(const QString &recordKey, bool toFront);
    bool isHeldUp(const QString &recordKey) const { return submission_.isHeldUp(recordKey); } // no printer can take it

    // Why a job that has not ended doesn't go on; by record key.
    Obstacle obstacleOf(const QString &recordKey) const { return submission_.obstacleOf(recordKey); }

    // Whether a printer is held, and how many jobs it has.
    Obstacle holdOf(const QString &printerId) const { return submission_.holds().of(printerKey(printerId)); }
    int jobsAt(const QString &printerId) const { return submission_.jobsAt(printerKey(printerId)); }

    // These find a job by its record key, since its id changes when a printer takes it.
    QCoro::Task<> cancelJob(QString recordKey);
    QCoro::Task<> removeJob(QString recordKey); // from the list; the record stays

    // More copies of a recorded photo, whenever and as often as somebody wants: from the record's own picture or, if
    // that is gone, from the newest that is left. Two quick taps are one order.
    QCoro::Task<SubmissionReceipt> reprint(QString recordKey, int copies = 1);

    // Orders a failed or cancelled job anew, once, see canResubmit(). It waits for its own printer. Throws if its sheet
    // is out, or coming out.
    QCoro::Task<SubmissionReceipt> resubmit(QString recordKey);

    // Who prints more copies of a record, see printersForReprint(); without this its own printer.
    using Route = std::function<QCoro::Task<QList<PrinterProfile>>(PrintJobRef record, int copies, QByteArray picture)>;
    void setReprintRoute(Route route) { reprintRoute_ = std::move(route); }

    // After a panorama that may lie half printed its printer is held until somebody has looked. At the start no DS620
    // gets a job before it is known which ones are held since before.
    void hold(const QString &printerId, const QString &reason) {
        submission_.holds().holdForReview(printerKey(printerId), reason);
    }
    QString doubtOf(const QString &printerId) const { return submission_.holds().reviewOf(printerKey(printerId)); }
    void resume(const QString &printerId) { submission_.holds().endReview(printerKey(printerId)); }
    void setHoldsKnown(bool known) { submission_.holds().setReviewsKnown(known); }

    // For a question to an idle printer: it gets no job until it is left. False if it has one.
    bool occupy(const QString &printerId) { return submission_.holds().occupy(printerKey(printerId)); }
    void leave(const QString &printerId) { submission_.holds().leave(printerKey(printerId)); }

    PrinterList &printers() { return printers_; }
    IccProfileStore iccProfiles() const { return IccProfileStore(surroundings_.iccFolder); }
    PrintHistoryStore &history() { return store_; }

    // For the program's end, before the work is awaited.
    void stop() { submission_.stop(); }
    bool isStopped() const { return submission_.isStopped(); }

signals:
    void jobsChanged();
    void jobEnded(const PrintJob &job);
    void photoFiled(const PrintJob &job);                               // its file is known only after its end
    void printerHeld(const QString &printerKey, const QString &reason); // for a look at its sheets; empty: it goes on
    void holdsChanged();
    void sourcesMarked(const QStringList &sourceRefs, PrintMark mark, const QString &message);

private:
    struct Order;

    QCoro::Task<> settleForgotten(QStringList recordKeys, std::chrono::milliseconds pause);
    QCoro::Task<SubmissionReceipt> printAgain(PrintJobRef job, int copies, bool takesItsPlace);
    QCoro::Task<SubmissionReceipt> accept(PrintRequest request);
    QCoro::Task<Order> describe(PrintRequest request);
    QCoro::Task<> lookForPrinters();
    QStringList replacedBy(const PrintRequest &request) const;
    PrintJob describeCopy(const Order &order, int copy);
    QCoro::Task<> makePreview(QStringList records, QString jobId, QByteArray image);
    QCoro::Task<> noteFile(QStringList records, QFuture<QString> file);
    void markSources(const PrintJob &job);
    PrintJobRef jobOf(const QString &recordKey) const; // throws if there is none
    SubmissionReceipt knownReceipt(const std::vector<PrintJobRef> &known) const;
    QString newJobId();

    PrintHistoryStore &store_;
    PrinterList &printers_;
    Surroundings surroundings_;
    PrintSubmission submission_;
    Route reprintRoute_;
    struct {
        QString record;
        int copies = 0;
        QElapsedTimer since;
        QFuture<SubmissionReceipt> receipt;
    } latestReprint_;
    const std::chrono::milliseconds secondTap_, askAgain_;
    async::Chain orders_; // recorded one after another, in the order in which they came
    PrintPlaces places_{store_};
    int jobCounter_ = 0;
};
