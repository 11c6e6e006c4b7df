#pragma once

#include "printing/printer_service.h"

// What a deletion means for prints: whatever waits for a printer, or in one that can't go on, is cancelled, or it would
// come out at the next party.

// An event may come back from the recycle bin, so its records keep their pictures. A sheet that a printer is at comes
// out, and so does what was ordered once more after the deletion.
QCoro::Task<> cancelPrintsOf(PrinterService &service, QString eventId, QDateTime deletedAt = {});

// Photos are deleted for good, mostly since a guest wishes so: their records keep numbers and counts, but no picture,
// and never print again.
struct DeletedPhotos {
    QString eventId;
    QSet<QString> files;
    QSet<QString> photoIds; // of a photographer's prints, whose records name no file
};
QCoro::Task<QString> forgetPrintsOf(PrinterService &service, DeletedPhotos photos); // says why one may still come out
