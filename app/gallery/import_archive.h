#pragma once

#include "events/event_of_today.h"
#include "photos/composite_store.h"

#include <QUuid>

// What tells each chosen photo, by its path, from another one that comes there: cameras of one model give their cards
// and photos the same names.
using PhotoMarks = QHash<QString, size_t>;
size_t markOf(const QByteArray &photo); // its first `markedSize` bytes are enough
constexpr qsizetype markedSize = 256 * 1024;

// Keeps an imported print in its event, in a batch of its own with the photos that it was made from.
class ImportArchive {
public:
    ImportArchive(EventService &events, EventOfToday &today, PhotoArchive &archive, PhotoNumbering &numbering,
                  CompositeStore &composites, EventFolders &folders)
        : events_(events), today_(today), archive_(archive), numbering_(numbering), composites_(composites),
          folders_(folders) {}

    // Each print has a key of its own, which makes its batch: the print's code names it before the print is stored.
    static QString newKey() { return QUuid::createUuid().toString(QUuid::WithoutBraces); }
    static BatchId batchOf(const QString &eventId, const QString &key) {
        return photoIdFor("import:" + eventId + ":" + key);
    }

    struct Import {
        QString eventId;
        QString print;         // its file
        QStringList originals; // in the order of the template's slots
        QString templateId = {};
        AiFrames frames = {}; // of the template, in AI styles
        QString key = newKey();
        PhotoMarks marks = {};   // of photos that must still be the same
        QJsonObject design = {}; // the template as it is written
    };
    // The print's path in the event. It is there only when its originals are safe.
    QCoro::Task<QString> store(Import import);

    QCoro::Task<EventManifest> eventOfToday() { return today_.find(); }
    const Event *shownEvent() const { return today_.event(); }

    // Brings imports of old releases, and those that broke off, together with their batches. How many there were.
    QCoro::Task<int> repair();

private:
    void checkEvent(const QString &eventId) const; // throws when it has been deleted
    QCoro::Task<bool> repairOne(EventManifest event, QStringList folders, QString print);

    EventService &events_;
    EventOfToday &today_;
    PhotoArchive &archive_;
    PhotoNumbering &numbering_;
    CompositeStore &composites_;
    EventFolders &folders_;
};
