/*
 * Settles a job's batch, then the archive folder opened for that batch, then the photo's numbers,
 * which need both. A batch, folder or photo number that the job already has is kept, so a job read
 * back from its record goes through unchanged once it is numbered.
 */
#include "photographer/job_numbers.h"

static PhotoSource numberSource(PhotographerSource source) {
    switch (source) {
    case PhotographerSource::Lan:
        return PhotoSource::Photographer;
    case PhotographerSource::Cloud:
        return PhotoSource::Cloud;
    case PhotographerSource::Folder:
        break;
    }
    // Folder breaks out of the switch to reach this line, so there is no default and a compiler
    // can warn when a new source is left out.
    return PhotoSource::Desktop;
}

PhotoGroup groupOf(const JobDocument &document, const EventManifest &event) {
    return {event, document.folder, document.batch, numberSource(document.job.source)};
}

QCoro::Task<JobDocument> JobNumbers::assign(JobDocument document, EventManifest event) {
    const PhotographerJob &job = document.job;
    const bool isUpload = job.source == PhotographerSource::Lan;
    if (document.batch.isEmpty())
        document.batch = isUpload ? batchOfUpload(event.eventId, job.id) : "pho_" + document.key;
    if (document.folder.isEmpty()) {
        auto opening = archive_.openGroup(event, document.batch, numberSource(job.source));
        const PhotoGroup group = co_await opening;
        document.folder = group.folder;
    }
    if (!document.photoNumber.isEmpty()) co_return document;

    std::optional<PhotoNumber> reserved;
    if (!job.photoId.isEmpty() && isPhotoNumber(job.photoNumber)) // it comes from outside, and goes into file names
        reserved = PhotoNumber{job.photoId, job.photoNumber, event.eventId};
    const PhotoPlace place{document.folder, event.eventId, document.batch, 1, numberSource(job.source)};
    auto numbering = numbering_.assign(place, job.originalName, reserved);
    std::optional<BatchRecord> record;
    try {
        record = co_await numbering;
    } catch (const PhotoNumberConflict &) { // reserved at another event or booth: here somebody else has it
    }
    // A co_await can't stand inside a catch block, so a conflict only leaves the record empty. The
    // second call passes no reserved number and gets a fresh one.
    if (!record) {
        auto numberingAnew = numbering_.assign(place, job.originalName);
        record = co_await numberingAnew;
    }
    document.numberingVersion = record->version();
    document.sourceNumber = record->sourceNumber(1);
    if (const auto print = record->compositeNumber(event.eventId)) {
        document.compositeNumber = document.photoNumber = print->number;
        document.photoId = print->id;
    }
    co_return document;
}
