#pragma once

#include "cloud/album/album_index.h"

// How a phone came in.
enum class AlbumDoor { Venue, Internet };

// The one rule for whatever leaves the booth: every route asks it, and it knows no files but those of the index.
//
// In the venue all events are open. From outside, a guest gets the event that the link names by its id. Nothing else
// leads anywhere, not even into the running event: the address outlives a party, and its guests would see the next one.
struct AlbumAccess {
    bool sharesOriginals = false;

    QList<PhotoKind> kinds() const; // those that are shared

    // Where an address leads, still percent-encoded. 200, or the status that refuses it: 400 for what is no address,
    // 403 for what is never shared, 404 for what isn't there.
    struct Answer {
        int status = 200;
        AlbumPlace place = {};
        FoundPhoto photo = {}; // for photo() only
        QString address = {};  // decoded
    };
    Answer place(const AlbumIndex &index, AlbumDoor door, const QByteArray &address) const;
    Answer photo(const AlbumIndex &index, AlbumDoor door, const QByteArray &address) const; // PLACE/KIND/NAME

private:
    Answer open(const AlbumIndex &index, AlbumDoor door, const QString &name) const;
};
