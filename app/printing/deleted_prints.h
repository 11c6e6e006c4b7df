#pragma once

#include "printing/printer_service.h"

// What a deletion means for prints: those that have not ended are cancelled, or they would come out at the next party.

// An event may come back from the recycle bin, so its records keep their pictures.
QCoro::Task<> cancelPrintsOf(PrinterService &service, QString eventId);

// Photos are deleted for good, mostly since a guest wishes so: their records keep numbers and counts, but no picture,
// and never print again.
struct DeletedPhotos {
    QString eventId;
    QSet<QString> files;
    QSet<QString> photoIds; // for records that name no file, such as a photographer's prints
};
QCoro::Task<QString> forgetPrintsOf(PrinterService &service, DeletedPhotos photos); // says why one may still come out
