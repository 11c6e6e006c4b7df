#pragma once

#include "beauty/beauty_service.h"
#include "events/event_of_today.h"
#include "photographer/delivery_archive.h"
#include "photographer/photographer_print.h"
#include "photographer/photographer_templates.h"
#include "photos/capture_task_store.h"
#include "photos/composite_store.h"
#include "templates/print_composer.h"

// What is done to one photographer's job, from its photos to the order for the print. Each step is on the disk before
// the next one begins, so a job goes on where it was.
class JobSteps : public QObject {
    Q_OBJECT

public:
    struct Services {
        JobStore &jobs;
        EventService &events;
        EventOfToday &today;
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
    JobSteps(const Services &services, DeliveryArchive &deliveries)
        : services_(services), numbers_(services.archive, services.numbering), deliveries_(deliveries),
          prints_(services.printers, services.profiles) {}

    using JobRef = std::shared_ptr<JobDocument>; // as it is by now

    // Retouches and composes. The print is empty if it lies on the disk already; nothing: a retouching program has the
    // photos, which come back by takeBack().
    QCoro::Task<std::optional<QByteArray>> make(JobRef job);
    QCoro::Task<> takeBack(JobRef job, QStringList photos);

    // Keeps the photos and the print, and orders it unless the operator has cancelled its place. All of this waits for
    // disks, and the next job can be made meanwhile.
    QCoro::Task<> deliver(JobRef job, QByteArray print, PrintPlaceRef place);

    QCoro::Task<> save(JobRef job, JobPhase phase);

    // Gives a job's photos to a retouching program.
    using HandOff = std::function<QCoro::Task<>(JobDocument job, Event event)>;
    void setHandOff(HandOff handOff) { handOff_ = std::move(handOff); }

    void rest() { retoucher_.reset(); } // no job is left
    void stop() { isStopped_ = true; }

signals:
    void told(const QString &status); // for the operator
    void retouchTold(const QString &status);
    void heldBack(const QString &message); // a print, about which the operator decides

private:
    QCoro::Task<> retouch(JobRef job);
    QCoro::Task<> retouchHere(JobRef job);
    QCoro::Task<QStringList> shareAsProcessed(QString key, QStringList photos);
    QCoro::Task<> chooseDesign(JobRef job, std::optional<Event> event);
    QCoro::Task<QByteArray> compose(JobRef job, std::optional<Event> event);
    QCoro::Task<> keep(JobRef job, Event event);
    QCoro::Task<> print(JobRef job, std::optional<Event> event, PrintPlaceRef place);
    QCoro::Task<> order(JobRef job, PhotographerPrint::Print print, PrintPlaceRef place);
    QCoro::Task<> letGuestsPass();
    std::optional<Event> eventOf(const JobDocument &job) const;

    const Services services_;
    JobNumbers numbers_;
    DeliveryArchive &deliveries_;
    PhotographerPrint prints_;
    PhotographerTemplates templates_;
    HandOff handOff_;
    std::unique_ptr<EngineWorker> retoucher_; // of its own: no guest waits behind a photographer
    bool isStopped_ = false;
};
