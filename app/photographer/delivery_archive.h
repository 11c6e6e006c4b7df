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

    // Moves the delivered files of a finished job out of the way. Never fails: what stays is moved the next time.
    QCoro::Task<> clearInbox(JobDocument document);

private:
    QCoro::Task<> storeOne(PhotoGroup group, QString file, NewPhoto photo);

    PhotoArchive &archive_;
    JobStore &jobs_;
};

inline const QString inboxName = QStringLiteral("photographer_inbox");

// The inbox that a file lies in; empty if it lies in none.
QString inboxOf(const QString &file);
