#pragma once

#include "photographer/photographer_job.h"
#include "printing/printer_profile_service.h"
#include "printing/printer_service.h"
#include "templates/template.h"

// Orders the prints of photographers' photos. Where a template's own printer is gone the photo goes to any other, and
// without one the order waits. Only a panorama needs its own.
class PhotographerPrint {
public:
    PhotographerPrint(PrinterService &printers, PrinterProfileService &profiles)
        : printers_(printers), profiles_(profiles) {}

    struct Print {
        PhotographerJob job;
        QString photoId, photoNumber;
        QByteArray picture;
        std::optional<Template> design;
        QString taskId, eventId, eventName;
    };
    // The id of the print job. Throws PrintCancelled if the operator has cancelled the place meanwhile.
    QCoro::Task<QString> order(Print print, PrintPlaceRef place);

    // Notes a photo that is not to be printed, so that the operator can print it later.
    QCoro::Task<> record(Print print);

private:
    PrinterService &printers_;
    PrinterProfileService &profiles_;
};
