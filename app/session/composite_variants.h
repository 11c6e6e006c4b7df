#pragma once

#include "events/composite_store.h"
#include "session/session_folder.h"
#include "session/session_records.h"

// Keeps a guest's finished print where people look for it: beside the session's photos, and among the event's prints.
class CompositeVariants {
public:
    // `lastResort` takes prints that neither place takes.
    CompositeVariants(SessionFolder &folder, PhotoArchive &archive, CompositeStore &composites, CaptureTaskStore &tasks,
                      SessionRecords &records, QString lastResort)
        : folder_(folder), archive_(archive), composites_(composites), tasks_(tasks), records_(records),
          lastResort_(std::move(lastResort)) {}

    struct Print {
        QByteArray jpeg;
        QString templateId;
        QStringList taskIds; // of the shots in it
        QString recordId;    // of the session
    };
    // Its path. A batch keeps one print: the latest. Throws only if no place at all takes it.
    QCoro::Task<QString> store(Print print);

private:
    QCoro::Task<QString> storeInBatch(PhotoGroup group, QByteArray jpeg);
    QCoro::Task<QString> storeInEvent(PhotoGroup group, Print print);

    SessionFolder &folder_;
    PhotoArchive &archive_;
    CompositeStore &composites_;
    CaptureTaskStore &tasks_;
    SessionRecords &records_;
    QString lastResort_;
};
