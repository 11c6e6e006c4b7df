#pragma once

#include "photos/capture_task_store.h"
#include "photos/photo_numbering.h"
#include "printing/printer_service.h"

// The number that a picture carries, or gets now. Nothing if it can't be had: the guest gets the print all the same.
QCoro::Task<std::optional<PhotoNumber>> numberForPrint(PhotoNumbering &numbering, QByteArray image, QString eventId);

// Notes at the capture tasks what became of the prints that were made from them.
class CaptureMarks : public QObject {
    Q_OBJECT

public:
    CaptureMarks(PrinterService &service, CaptureTaskStore &tasks);

private:
    QCoro::Task<> note(QStringList taskIds, PrintMark mark, QString message);

    CaptureTaskStore &tasks_;
    async::Chain notes_; // one after another
};
