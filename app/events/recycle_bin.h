#pragma once

#include "events/event_service.h"
#include "events/file_moves.h"
#include "events/recycle_record.h"
#include "photos/event_folders.h"

// Deletes events and brings them back, with their files if the operator wishes so. Nothing is ever deleted for good.
// The list changes at once; files move in a thread of their own, however long their disks take. The bin holds no files
// of an event that is in the list: whatever happens on other booths, those go back.
class RecycleBin : public QObject {
    Q_OBJECT

public:
    // Files that come from other disks leave `reserve` bytes free for new photos.
    RecycleBin(EventService &events, EventFolders &folders, const QString &dataFolder, qint64 reserve = 5'000'000'000);

    // Whether somebody writes photos of the event. They finish where the files are; only then do these move.
    using IsWriting = std::function<bool(const QString &eventId)>;
    void addWriter(IsWriting isWriting) { writers_ << std::move(isWriting); }

    struct Deletion {
        QList<FileMoveProblem> kept; // files that stay where they were, and why
        bool isDiskAway = false;     // and so do the photos on it
        bool hasReturned = false;    // another booth has restored the event meanwhile
        bool isStranded = false;     // without its files, as filesStranded() has told
    };
    QCoro::Task<Deletion> remove(QString eventId, bool movesFiles);

    // What can be restored, the latest deletion first; and what can't be read.
    QCoro::Task<QList<RecycleRecord>> records();

    // Files that are nowhere any more, and copies whose disk has gone, which stay here for it; all others are back.
    // Throws if one of those can't go back; then the event stays deleted, and the next call goes on from there.
    QCoro::Task<QStringList> restore(RecycleRecord record);

    // Brings back what a crash or a missing disk has left here of events that other booths have restored.
    QCoro::Task<> clearUp();

    bool isBusy() const { return !busy_.isEmpty(); }

signals:
    void filesReturned(const QString &eventId);
    void filesStranded(const QString &eventId, const QString &reason); // the event is back, and they aren't

private:
    class Busy;
    struct Found {
        QStringList files;
        bool isDiskAway = false;
    };
    bool isWritten(const QString &eventId) const;
    QCoro::Task<Found> filesOf(Event event);
    QCoro::Task<> followReturn(QString eventId);
    QCoro::Task<bool> bringBack(QString eventId);

    EventService &events_;
    EventFolders &folders_;
    const QString dataFolder_, bin_;
    const qint64 reserve_;
    QList<IsWriting> writers_;
    QSet<QString> busy_; // events that are being deleted or restored
};
