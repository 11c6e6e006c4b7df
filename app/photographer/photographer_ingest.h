#pragma once

#include "events/event_of_today.h"
#include "photographer/job_settings.h"
#include "photographer/photographer_pipeline.h"

// The one door for photographers' photos, whichever way they come. When it has taken one, the booth has a copy of its
// own, the photo has its number, and its print is on the way.
class PhotographerIngest {
public:
    PhotographerIngest(const PhotographerPipeline::Services &services, JobSettings &settings,
                       PhotographerPipeline &pipeline)
        : services_(services), settings_(settings), numbers_(services.archive, services.numbering),
          pipeline_(pipeline) {}

    // The same photo again is the same job, and prints no second time. Throws with one of the codes below, with that of
    // a photo that isn't whole, or when the disk refuses it; then nothing of it is left here.
    QCoro::Task<JobDocument> take(PhotographerJob job);

    static constexpr const char *otherPhoto = "other_photo"; // this id was another photo's
    static constexpr const char *unknownEvent = "unknown_event";
    static constexpr const char *otherEvent = "other_event"; // it came from a card, and another event has it already

private:
    QCoro::Task<std::optional<JobDocument>> ownerOf(QStringList photos);
    QCoro::Task<JobDocument> takeNow(PhotographerJob job, bool isFromCard);
    QCoro::Task<> leaveToOtherEvent(PhotographerJob job);
    QCoro::Task<JobDocument> takeAgain(JobDocument known, PhotographerJob job);
    QCoro::Task<JobDocument> describe(PhotographerJob job, std::optional<Event> event);
    QCoro::Task<JobDocument> keep(JobDocument document, std::optional<Event> event);
    QCoro::Task<JobDocument> number(JobDocument document, std::optional<Event> event);
    QCoro::Task<JobDocument> asReprint(JobDocument document);
    std::optional<Event> eventOf(const PhotographerJob &job) const;

    const PhotographerPipeline::Services services_;
    JobSettings &settings_;
    JobNumbers numbers_;
    PhotographerPipeline &pipeline_;
    async::Chains takes_; // by job: two may send the same id at once
};

// The ending of the booth's own copy of a photo, by the name that it came with.
QString copyExtension(const QString &photo);
