#pragma once

#include "photos/photo_names.h"

// What the phones see of the booth's album. Their texts and layout are the files in web/, which here get their values.
// Any thread may call these.

struct AlbumPhoto {
    PhotoKind kind;
    QString name;         // in its addresses: /t/SESSION/KIND/NAME and /p/SESSION/KIND/NAME
    QString version = {}; // changes with the file, which phones would else keep for a day
};

// What one guest has taken, or one import brought.
struct AlbumSession {
    QString id; // in addresses
    QDateTime time;
    QList<AlbumPhoto> photos;
};

// An event on the first page.
struct AlbumCard {
    QString address; // of its own page: "/a/ev_01"
    QString name;    // may be empty
    QDateTime time;
    int photoCount = 0;
    QString coverSession;
    AlbumPhoto cover;
};

QByteArray albumHomePage(const QList<AlbumCard> &events);

// All photos of an event. `back` is the address of the page above it, if there is one; `archive` the name under which
// all of them can be saved at once.
QByteArray albumEventPage(const QString &name, const QList<AlbumSession> &sessions, const QString &back,
                          const QString &archive = {});

QByteArray albumSessionPage(const QString &eventName, const AlbumSession &session, const QString &back);

// For an address behind which there are no photos (any more).
QByteArray albumUnknownPage(const QString &back);
