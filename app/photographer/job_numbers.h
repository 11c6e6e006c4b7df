#pragma once

#include "photographer/photographer_job.h"
#include "photos/photo_archive.h"

// Gives a job its batch in the event and its photo the number that stands on the print.
class JobNumbers {
public:
    JobNumbers(PhotoArchive &archive, PhotoNumbering &numbering) : archive_(archive), numbering_(numbering) {}

    // The job with both, the same ones each time.
    QCoro::Task<JobDocument> assign(JobDocument document, EventManifest event);

private:
    PhotoArchive &archive_;
    PhotoNumbering &numbering_;
};

PhotoGroup groupOf(const JobDocument &document, const EventManifest &event);
