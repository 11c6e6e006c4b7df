#pragma once

#include "events/event_service.h"
#include "gallery/gallery_item.h"
#include "print_screens/printer_picker_model.h"
#include "templates/template_service.h"

#include <QPointer>

// Orders copies of photos on the disk, as they are.
class GalleryPrinting {
public:
    struct Services {
        PrintDesk desk;
        TemplateService &templates;
        EventService &events;
    };
    explicit GalleryPrinting(const Services &services) : services_(services) {}

    struct Order {
        QString path, eventId, templateId;
        QList<PrinterProfile> printers; // as they were chosen
        int copies = 1;
        QString title = QStringLiteral("相册照片待打印"); // in the queue, until the photo is read
        QString sessionRef = {};                          // who orders it; empty: the gallery
    };

    const PrintDesk &desk() const { return services_.desk; }
    PrinterPickerModel newPicker() const { return PrinterPickerModel(services_.desk); }

    // The printers for any number of photos of one template: those that it is bound to, or else the one that somebody
    // picks. Empty if nobody does, or if there is none, which notices tell.
    QCoro::Task<QList<PrinterProfile>> choosePrinters(QString templateId, QPointer<PrinterPickerModel> picker,
                                                      QString question);

    // The template whose printer prints it; empty: somebody must pick one.
    QString templateIdOf(const GalleryItem &print) const;

    // The same id, or none if the template's paper was changed since the print was made.
    QCoro::Task<QString> checkedTemplate(QString templateId, QString print);

    // Waiting: the order is safe, but no printer is ready for it. NeedsStaff: nor will one be by itself. The answer
    // tells about a failure, at once or later.
    enum class Ordered { No, Yes, Waiting, NeedsStaff };
    QCoro::Task<Ordered> print(Order order, NoticeService::Answer answer);
    QCoro::Task<Ordered> submit(Order order, NoticeService::Answer answer); // throws instead, if it fails at once
    void tellFailure(const QString &reason, const NoticeService::Answer &answer) const;
    void tellOrdered(const Order &order, Ordered how, const NoticeService::Answer &answer) const;
    QString printerOf(const QList<PrinterProfile> &printers) const; // for notices: which of several takes it is open

private:
    QCoro::Task<> follow(QFuture<DispatchOutcome> outcome, NoticeService::Answer answer);

    const Services services_;
};
