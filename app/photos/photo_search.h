#pragma once

#include "photos/photo_records.h"

// Finds photos in the folders of events, as the album, the gallery and the uploads need them. The files themselves are
// the only index. All of this blocks: call it in a worker. What can't be read is left out.

// Beside the events lies the folder into which photographers copy theirs. These belong to no event yet.
inline const QString inboxName = QStringLiteral("photographer_inbox");

struct FoundPhoto {
    QString path;
    PhotoKind kind;
    bool operator==(const FoundPhoto &) const = default;
};

// The folder of a kind by its label, or by its key as older releases wrote it, also one level further down. Empty if
// there is none.
QString kindFolderIn(const QString &folder, PhotoKind kind);

// In the order of the kinds, then of the names.
QList<FoundPhoto> photosIn(const QString &folder, const QList<PhotoKind> &kinds);
// In the order in which they were taken. After trouble with a disk a batch lies in several of its event's folders.
QList<FoundPhoto> photosOfBatch(const QStringList &folders, const BatchId &batch, const QList<PhotoKind> &kinds);

// The event of the nearest manifest above the file.
std::optional<EventManifest> eventOfFile(const QString &path);

// One entry of the album: the folder of an event, or of a single session as older releases kept them.
struct AlbumFolder {
    QString path;
    QDateTime date;
    EventManifest event; // empty for some of the old ones
    QList<FoundPhoto> photos;
    QStringList batches; // that it has photos of, or had
};

QList<AlbumFolder> albumFolders(const QString &root, const QList<PhotoKind> &kinds);

// The photos shot at each event, by their paths from its folder on: a copy of a root, or one in it, holds the same.
QHash<QString, QSet<QString>> shotsBelow(const QString &root);
