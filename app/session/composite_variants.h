#pragma once

#include "beauty/photo_look.h"
#include "photos/capture_task_store.h"
#include "photos/composite_store.h"
#include "photos/gallery_sidecars.h"
#include "session/session_records.h"
#include "templates/template.h"

// Keeps a guest's finished print where people look for it: beside the session's photos, and among the event's prints.
class CompositeVariants {
public:
    // `lastResort` takes prints that neither place takes.
    CompositeVariants(PhotoArchive &archive, CompositeStore &composites, CaptureTaskStore &tasks,
                      SessionRecords &records, QString lastResort)
        : archive_(archive), composites_(composites), tasks_(tasks), records_(records),
          lastResort_(std::move(lastResort)) {}

    struct Print {
        QByteArray jpeg;
        PhotoGroup group; // the session's, which may be over
        Template design;
        QStringList taskIds;    // of the shots in it
        QString recordId;       // of the session
        PhotoLook look = {};    // with the frames' own pictures, which are kept beside a print in AI styles
        QString plainPath = {}; // of the same print without them, which stays
        std::optional<qint64> capturedAt = {}; // else now
    };
    // Its path; empty if only the last resort took it, where nobody looks. A batch keeps one print: the latest, and
    // beside one in AI styles the same without. A later one without them takes their place as well. Throws only if no
    // place at all takes it.
    QCoro::Task<QString> store(Print print);

    // Puts a print whose frames were changed later in the place of the batch's print in AI styles. Throws if the event
    // doesn't take the new one; the earlier one is whole then.
    QCoro::Task<QString> replaceStyled(Print print);

private:
    QCoro::Task<QString> storeNow(Print print);
    QCoro::Task<QString> replaceNow(Print print);
    QCoro::Task<QString> storeInBatch(Print print, PhotoKind kind, AiFrames frames);
    QCoro::Task<QString> storeInEvent(Print print, PhotoKind kind, AiFrames frames);
    QCoro::Task<AiFrames> storeFrames(Print print);
    QCoro::Task<> clearFrames(PhotoGroup group, AiFrames keep);
    void checkEvent(const Print &print) const; // throws when it has been deleted

    PhotoArchive &archive_;
    CompositeStore &composites_;
    CaptureTaskStore &tasks_;
    SessionRecords &records_;
    QString lastResort_;
    async::Chain turns_; // each removes the one before
};
