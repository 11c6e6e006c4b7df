#pragma once

#include "photographer/job_numbers.h"
#include "photographer/job_store.h"

// Where a photographer's photos stay: in the event, like those that guests take, and the delivered files below the
// inbox, in "done".
class DeliveryArchive {
public:
    DeliveryArchive(PhotoArchive &archive, JobStore &jobs) : archive_(archive), jobs_(jobs) {}

    // The originals, the retouched photos and the print. What is there already stays.
    QCoro::Task<> store(JobDocument document, EventManifest event);

    // Moves the delivered files of a job that is over out of the way, and closes it. Nobody waits for it, since the
    // inbox may lie on a disk that hangs. What can't be moved stays the job's, and is tried again.
    void clearInbox(const JobDocument &document);

private:
    QCoro::Task<> clearNow(JobDocument document);
    QCoro::Task<> storeOne(PhotoGroup group, QString file, NewPhoto photo);

    PhotoArchive &archive_;
    JobStore &jobs_;
    async::Chains clearing_; // by inbox
};
