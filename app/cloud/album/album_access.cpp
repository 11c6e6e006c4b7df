/*
 * Decodes an address once, checks its form and looks it up in the index. place() and photo() both
 * go through open(), where the door decides, and the first check that fails sets the status.
 */
#include "cloud/album/album_access.h"

static bool isOneName(const QString &text) {
    return !text.isEmpty() && text != "." && text != ".." && !text.contains('/') && !text.contains('\\');
}

QList<PhotoKind> AlbumAccess::kinds() const {
    QList<PhotoKind> kinds = albumKinds;
    if (!sharesOriginals) kinds.removeAll(PhotoKind::Original);
    return kinds;
}

AlbumAccess::Answer AlbumAccess::open(const AlbumIndex &index, AlbumDoor door, const QString &name) const {
    const auto place = index.find(name);
    if (!place) return {404};
    // From outside, a key or a session's id gets the same 404 as a name that doesn't exist, so the
    // answer doesn't give it away.
    if (door == AlbumDoor::Internet && !place->isById) return {404};
    return {200, *place, {}, name};
}

AlbumAccess::Answer AlbumAccess::place(const AlbumIndex &index, AlbumDoor door, const QByteArray &address) const {
    const QString name = QString::fromUtf8(QByteArray::fromPercentEncoding(address));
    return isOneName(name) ? open(index, door, name) : Answer{400};
}

AlbumAccess::Answer AlbumAccess::photo(const AlbumIndex &index, AlbumDoor door, const QByteArray &address) const {
    const QString decoded = QString::fromUtf8(QByteArray::fromPercentEncoding(address));
    // Split after decoding, so "%2F" separates like "/" and no slash can hide inside a part.
    const QStringList parts = decoded.split('/');
    if (parts.size() != 3) return {400};
    const QString &name = parts[2];
    const auto kind = photoKindFromKey(parts[1]);
    if (!isOneName(parts[0]) || !isOneName(name) || name.contains("..")) return {403};
    if (!kind || !kinds().contains(*kind)) return {403};
    Answer found = open(index, door, parts[0]);
    if (found.status != 200) return found;
    // A name that the index lacks gives an empty path here, which becomes the 404 below.
    found.photo = {found.place.event->photos.value(*kind).value(name), *kind};
    found.address = decoded;
    if (found.photo.path.isEmpty()) return {404};
    return found;
}
