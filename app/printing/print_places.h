#pragma once

#include "printing/print_history_store.h"

// A photo's place in the queue while it is still being composed.
struct PrintPlace {
    QString id, recordId, title;             // ids of the job to come
    QString photoId, photoNumber, thumbnail; // as soon as they are known
    QString eventId, eventName;
    QDateTime createdAt;
    int copies = 1;
    bool cancelled = false, used = false;
    std::optional<bool> toFront; // where the operator has moved it, or else to the back
};
using PrintPlaceRef = std::shared_ptr<PrintPlace>;

// The places of photos that are still being prepared.
class PrintPlaces : public QObject {
    Q_OBJECT

public:
    explicit PrintPlaces(PrintHistoryStore &store) : store_(store) {}

    void add(const PrintPlaceRef &place);
    void release(PrintPlaceRef place);                              // by value: it may be the list's own
    QCoro::Task<> showPhoto(PrintPlaceRef place, QByteArray photo); // which will be printed there

    PrintPlaceRef find(const QString &recordKey) const; // null: there is none, or it is a job already
    std::vector<PrintJobRef> rows() const;              // as the queue lists them, newest first

signals:
    void changed();

private:
    void forgetPhoto(const PrintPlace &place);

    PrintHistoryStore &store_;
    std::vector<PrintPlaceRef> places_;
};
