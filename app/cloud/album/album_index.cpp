/*
 * Merges the scanned folders into events, files their photos by kind and published name, and then
 * gives the events the keys by which find() knows them. Later changes go into the same list
 * through add(), remove(), removeEvent() and keep(). Whatever appends an event has to end with
 * giveKeys(), which also restores the order by date.
 */
#include "cloud/album/album_index.h"

#include <QFileInfo>

static QString nameOf(const QString &path) { return path.mid(path.lastIndexOf('/') + 1); }

bool showsOnPhones(const QString &path) {
    static const QStringList endings{"jpg", "jpeg", "png", "webp", "gif", "mp4"};
    return endings.contains(path.mid(path.lastIndexOf('.') + 1).toLower()) && !nameOf(path).contains("..");
}

int AlbumEvent::count(const QList<PhotoKind> &kinds) const {
    qsizetype count = 0;
    for (PhotoKind kind : kinds)
        count += photos.value(kind).size();
    return int(count);
}

// Makes an empty entry where there is none, so a caller can tell by the empty path that the name
// was still free.
QString &AlbumEvent::placeOf(const FoundPhoto &photo) { return photos[photo.kind][publishedName(nameOf(photo.path))]; }

AlbumIndex::AlbumIndex(QList<AlbumFolder> folders) {
    std::stable_sort(folders.begin(), folders.end(), // or a photo could get another's address with the next scan
                     [](const AlbumFolder &a, const AlbumFolder &b) { return nameOf(a.path) < nameOf(b.path); });
    for (const AlbumFolder &folder : std::as_const(folders)) {
        AlbumEvent &event = eventFor(folder.event, nameOf(folder.path), folder.date);
        event.date = std::max(event.date, folder.date);
        event.sessions += QSet(folder.batches.begin(), folder.batches.end());
        for (const FoundPhoto &photo : folder.photos) {
            if (!showsOnPhones(photo.path)) continue;
            QString &path = event.placeOf(photo);
            // The folders are sorted, so the name stays with the photo from the first folder in
            // that order.
            if (path.isEmpty()) path = photo.path;
        }
    }
    giveKeys();
}

// With an id, events match by the id alone, whatever their folders are called; without one, the
// folder's name has to match too. The reference points into events_ and may dangle once another
// event is appended.
AlbumEvent &AlbumIndex::eventFor(const EventManifest &event, const QString &folder, const QDateTime &date) {
    for (AlbumEvent &known : events_)
        if (known.event.eventId == event.eventId && (!event.eventId.isEmpty() || known.folder_ == folder)) return known;
    AlbumEvent added;
    added.event = event;
    added.folder_ = folder;
    added.date = date;
    events_ << added;
    return events_.last();
}

// An event's id opens it from anywhere and for ever, and some folders have it in their names. Where two events would be
// called the same, neither answers to it: a code would show another party's photos.
void AlbumIndex::giveKeys() {
    const auto nameOf = [](const AlbumEvent &event) {
        const QString &id = event.event.eventId;
        // A folder "party_ev_01" of the event "ev_01" gives "party_".
        return id.isEmpty() ? event.folder_ : QString(event.folder_).remove(id);
    };
    QHash<QString, QStringList> owners; // their ids, in the order in which they were made
    for (const AlbumEvent &event : std::as_const(events_))
        owners[nameOf(event)] << event.event.eventId;
    // Numbers follow the sorted ids, not the order of the scan: ev_01 and ev_02, both called
    // "party", become "party 1" and "party 2". A lone event whose name is empty without its id
    // becomes " 1".
    for (QStringList &ids : owners)
        ids.sort();
    for (AlbumEvent &event : events_) {
        event.key = nameOf(event);
        const QStringList &ids = owners[event.key];
        if (ids.size() > 1 || event.key.isEmpty())
            event.key += " " + QString::number(ids.indexOf(event.event.eventId) + 1);
    }
    std::stable_sort(events_.begin(), events_.end(), [](const auto &a, const auto &b) { return a.date > b.date; });
}

const AlbumEvent *AlbumIndex::named(const QString &name) const {
    for (const AlbumEvent &event : events_)
        if (event.event.eventId == name || event.key == name) return &event;
    return nullptr;
}

std::optional<AlbumPlace> AlbumIndex::find(const QString &name) const {
    // An empty name would equal the id of any event that has none.
    if (name.isEmpty()) return {};
    if (const AlbumEvent *event = named(name)) return AlbumPlace{event, {}, event->event.eventId == name};
    for (const AlbumEvent &event : events_)
        if (event.sessions.contains(name)) return AlbumPlace{&event, name, false};
    // Tried last, so that a folder with "~" in its own name is still found whole. "ev_01~s2" gives
    // the event ev_01 and its session s2; "ev_01~" gives the empty session.
    const qsizetype mark = name.lastIndexOf('~');
    const QString first = name.left(mark);
    if (const AlbumEvent *event = mark > 0 ? named(first) : nullptr)
        return AlbumPlace{event, name.mid(mark + 1), event->event.eventId == first};
    return {};
}

void AlbumIndex::add(const EventManifest &event, const QString &folder, const BatchId &batch, const FoundPhoto &photo) {
    if (!albumKinds.contains(photo.kind) || !showsOnPhones(photo.path)) return;
    const qsizetype known = events_.size();
    AlbumEvent &changed = eventFor(event, nameOf(folder), QDateTime::currentDateTime());
    changed.sessions << batch;
    // Unlike in a scan, the newest photo takes over the name.
    changed.placeOf(photo) = photo.path;
    // Keys depend on which events there are, not on their photos, so a known event needs no new
    // ones.
    if (events_.size() > known) giveKeys();
}

void AlbumIndex::remove(const EventManifest &event, const FoundPhoto &photo) {
    for (AlbumEvent &known : events_)
        if (known.event.eventId == event.eventId && known.photos.contains(photo.kind))
            known.photos[photo.kind].removeIf([&](const auto &other) { return other.value() == photo.path; });
}

void AlbumIndex::removeEvent(const QString &eventId) {
    events_.removeIf([&](const AlbumEvent &event) { return event.event.eventId == eventId; });
}

void AlbumIndex::keep(const AlbumIndex &before, const QString &root) {
    for (const AlbumEvent &event : before.events_) {
        AlbumEvent *kept = nullptr;
        for (auto kind = event.photos.begin(); kind != event.photos.end(); ++kind)
            for (const QString &photo : *kind) {
                // With the slash, "/disk/a" doesn't take in "/disk/ab".
                if (!photo.startsWith(root + "/")) continue;
                // The event is taken over with its first photo below the root; one without any
                // there is left out.
                if (!kept) {
                    kept = &eventFor(event.event, event.folder_, event.date);
                    kept->sessions |= event.sessions;
                }
                QString &path = kept->placeOf({photo, kind.key()});
                // What this index already has under the name wins over the older entry.
                if (path.isEmpty()) path = photo;
            }
    }
    giveKeys();
}
