#pragma once

#include "beauty/beauty_service.h"
#include "events/event_service.h"
#include "photographer/delivery_archive.h"
#include "photographer/photographer_print.h"
#include "photographer/photographer_templates.h"
#include "photos/capture_task_store.h"
#include "photos/composite_store.h"
#include "templates/print_composer.h"

// Makes a print of each photographer's photo, one after the other, and yields to guests. Each step is on the disk
// before the next one begins, so after a crash a job goes on where it was; only a print that was being ordered then is
// left to the operator.
class PhotographerPipeline : public QObject {
    Q_OBJECT

public:
    struct Services {
        JobStore &jobs;
        EventService &events;
        PhotoArchive &archive;
        PhotoNumbering &numbering;
        CompositeStore &composites;
        CaptureTaskStore &tasks;
        PrintComposer &composer;
        BeautyService &beauty;
        PrinterService &printers;
        PrinterProfileService &profiles;
        // Whether a guest's photos are being worked on.
        std::function<bool()> isServing = [] { return false; };
    };
    explicit PhotographerPipeline(const Services &services);

    // Takes on a job that is on the disk. A place in the print queue tells the operator of it.
    void add(const JobDocument &document);
    bool has(const QString &key) const { return places_.contains(key); }

    // Whether the booth has work to do. Jobs whose photos a retouching program has may wait for days.
    bool isBusy() const { return places_.size() > away_.size(); }

    // Takes on all open jobs: those of the last run, and those that failed.
    QCoro::Task<> resume();

    // The same for the operator, who reads the status; without an event for all of them.
    QCoro::Task<> retry(QString eventId);

    // Gives a job's photos to a retouching program. They come back by takeBack(), maybe days later or after a restart.
    // Until then each resume() hands them over again.
    using HandOff = std::function<QCoro::Task<>(JobDocument job, Event event)>;
    void setHandOff(HandOff handOff) { handOff_ = std::move(handOff); }
    // The booth's own copies of the retouched photos, in the job's order. They are kept when it ends.
    QCoro::Task<> takeBack(QString key, QStringList photos);

    // For the operator: of the last job, and of the last retouching, wherever it is done.
    const QString &status() const { return status_; }
    const QString &retouchStatus() const { return retouchStatus_; }
    void setRetouchStatus(const QString &status);

    void stop() { isStopped_ = true; } // for the program's end: no further step begins

signals:
    void statusChanged();
    void failed(const QString &message);
    void reviewNeeded(const QStringList &photos); // whose prints may or may not have come out

private:
    struct Waiting {
        QDateTime receivedAt;
        QString id, key;
        auto order() const { return std::tie(receivedAt, id); }
    };
    using JobRef = std::shared_ptr<JobDocument>; // as it is by now
    enum class Next { Deliver, Wait, Leave };

    PrintPlaceRef reservePlace(const JobDocument &document);
    QCoro::Task<> showInQueue(PrintPlaceRef place, QString photo);
    QCoro::Task<int> takeUp(QString eventId);
    QCoro::Task<> work();
    QCoro::Task<> delivered(); // no job is being delivered any more
    QCoro::Task<> workOn(QString key);
    QCoro::Task<Next> make(QString key, JobRef job);
    QCoro::Task<> deliver(JobRef job);
    QCoro::Task<> deliverNow(JobRef job);
    QCoro::Task<> noteFailure(JobRef job, std::exception_ptr failure);
    QCoro::Task<> retouch(JobRef job);
    QCoro::Task<> retouchHere(JobRef job);
    QCoro::Task<QStringList> shareAsProcessed(QString key, QStringList photos);
    QCoro::Task<> chooseDesign(JobRef job, std::optional<Event> event);
    QCoro::Task<> compose(JobRef job, std::optional<Event> event);
    QCoro::Task<> keep(JobRef job, Event event);
    QCoro::Task<> print(JobRef job, std::optional<Event> event);
    QCoro::Task<> finish(JobRef job);
    QCoro::Task<> takeBackNow(QString key, QStringList photos);
    QCoro::Task<> letGuestsPass();
    QCoro::Task<> save(JobRef job, JobPhase phase);
    QCoro::Task<> keepCancelled(QString key);

    void noteCancelled();
    void leave(const QString &key);
    void setStatus(const QString &status);
    std::optional<Event> eventOf(const JobDocument &job) const;
    QString markOfCancelled(const QString &key) const { return services_.jobs.folderOf(key) + "/print_cancelled"; }

    const Services services_;
    JobNumbers numbers_;
    DeliveryArchive deliveries_;
    PhotographerPrint prints_;
    PhotographerTemplates templates_;
    HandOff handOff_;
    std::unique_ptr<EngineWorker> retoucher_; // of its own: no guest waits behind a photographer
    QList<Waiting> waiting_;                  // in the order in which they came
    QHash<QString, PrintPlaceRef> places_;    // of all jobs in hand
    QSet<QString> away_;                      // those whose photos a retouching program has
    QSet<QString> cancelled_;                 // prints that the operator doesn't want any more
    QStringList reviews_;
    async::Chain steps_;
    std::optional<async::Shared<void>> delivering_;
    QString status_, retouchStatus_;
    bool isWorking_ = false, isStopped_ = false;
};
