#pragma once

#include "photos/photo_search.h"

#include <QMap>

// What leaves the booth, in the order in which the pages show it.
inline const QList<PhotoKind> albumKinds{PhotoKind::Composed, PhotoKind::AiComposed, PhotoKind::AiStyle,
                                         PhotoKind::Beauty,   PhotoKind::Gif,        PhotoKind::Videos,
                                         PhotoKind::Original};

// Most phones show no HEIC, TIFF or BMP, and none gets a file with ".." in its name.
bool showsOnPhones(const QString &path);

// An event with its photos, from all folders that it has; or a single session, as older releases kept them.
struct AlbumEvent {
    QString key;         // in addresses that everybody may read: after its folder, and never with its id
    EventManifest event; // empty for some of the old ones
    QDateTime date;
    // Their paths, by the names under which they are shared. Of several photos with one name, the first is shown.
    QMap<PhotoKind, QMap<QString, QString>> photos;
    QSet<BatchId> sessions;

    int count(const QList<PhotoKind> &kinds) const;
    bool operator==(const AlbumEvent &) const = default;

private:
    friend class AlbumIndex;
    QString &placeOf(const FoundPhoto &photo);

    QString folder_; // several events may have one of that name, on different disks
};

// Where the name in an address leads.
struct AlbumPlace {
    const AlbumEvent *event = nullptr;
    std::optional<BatchId> session; // none: the whole event. An empty one: the photos that belong to no session
    bool isById = false; // the event's id is in the name. Names of folders and times of sessions can be guessed
};

// All events of the album, newest first, as the disks had them at the last look. Copying it costs nothing, so whoever
// reads it keeps a copy that doesn't change.
class AlbumIndex {
public:
    AlbumIndex() = default;
    explicit AlbumIndex(QList<AlbumFolder> folders);

    const QList<AlbumEvent> &events() const { return events_; }

    // By an event's id, its key, a session's id, or the first two with "~" and a session's id.
    std::optional<AlbumPlace> find(const QString &name) const;

    // Changes that the booth makes itself, so that nobody has to look at the disk for them.
    void add(const EventManifest &event, const QString &folder, const BatchId &batch, const FoundPhoto &photo);
    void remove(const EventManifest &event, const FoundPhoto &photo);
    void removeEvent(const QString &eventId);

    // Takes over what the other one knows below a folder.
    void keep(const AlbumIndex &before, const QString &root);

    bool operator==(const AlbumIndex &) const = default;

private:
    AlbumEvent &eventFor(const EventManifest &event, const QString &folder, const QDateTime &date);
    const AlbumEvent *named(const QString &name) const;
    void giveKeys();

    QList<AlbumEvent> events_;
};
