#pragma once

#include "events/event_service.h"
#include "photos/gallery_sidecars.h"
#include "printing/printer_choice.h"
#include "printing/printer_service.h"
#include "templates/template_service.h"
#include "ui/notice_service.h"

// Orders copies of photos on the disk, as they are. A copy counts at its photo when a printer has taken it.
class GalleryPrinting {
public:
    struct Services {
        PrinterService &printers;
        PrinterProfileService &profiles;
        TemplateService &templates;
        EventService &events;
        GallerySidecars &sidecars;
        NoticeService &notices;
    };
    explicit GalleryPrinting(const Services &services) : services_(services) {}

    struct Order {
        QString path, eventId, templateId;
        int copies = 1;
        QString title = QStringLiteral("相册照片待打印"); // in the queue, until the photo is read
        QString sessionRef = {};                          // who orders it; empty: the gallery
    };

    // True when the order is safe, whether a printer is ready for it or not. Notices tell what becomes of it.
    QCoro::Task<bool> print(Order order);

private:
    QCoro::Task<> submit(Order order, PrintPlaceRef place);
    QCoro::Task<> follow(QFuture<DispatchOutcome> outcome, QString path, int copies);
    void tellFailure(const QString &reason);

    const Services services_;
};
