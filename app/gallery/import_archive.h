#pragma once

#include "base/single_flight.h"
#include "events/event_service.h"
#include "photos/composite_store.h"

// Keeps an imported print in its event, in a batch of its own with the photos that it was made from.
class ImportArchive {
public:
    ImportArchive(EventService &events, PhotoArchive &archive, PhotoNumbering &numbering, CompositeStore &composites,
                  EventFolders &folders)
        : events_(events), archive_(archive), numbering_(numbering), composites_(composites), folders_(folders) {}

    struct Import {
        QString eventId;
        QString print;         // its file
        QStringList originals; // in the order of the template's slots
        QString templateId = {};
        AiFrames frames = {}; // of the template, in AI styles
    };
    // The print's path in the event. It is there only when its originals are safe.
    QCoro::Task<QString> store(Import import);

    // Into which photos go while no event runs. It is made and started when there is none yet.
    QCoro::Task<QString> eventOfToday();

    // Brings imports of old releases, and those that broke off, together with their batches. How many there were.
    QCoro::Task<int> repair();

private:
    QCoro::Task<QString> startToday();
    void checkEvent(const QString &eventId) const; // throws when it has been deleted
    QCoro::Task<bool> repairOne(EventManifest event, QStringList folders, QString print);

    EventService &events_;
    PhotoArchive &archive_;
    PhotoNumbering &numbering_;
    CompositeStore &composites_;
    EventFolders &folders_;
    SingleFlight<QString> todays_;
};
