#pragma once

#include "runner/eos/ic_canon_protocol.h"

#include <QDateTime>
#include <QDeadlineTimer>

// The photos that a camera has announced, or must still announce, and that we don't have. The rules by which none is
// lost, none fetched twice, and none taken for another shot's; fetching them is the session's part. Kept as long as the
// camera is plugged in, whatever happens to its sessions.
class OwedPhotos {
public:
    using Notice = ICCanonCaptureProtocol::ObjectNotice;

    struct Shot {
        QString id; // as whoever asked for it calls it
        QDateTime firedAt;
        QDeadlineTimer given{std::chrono::minutes(10)}; // what is announced after that was taken by hand
    };
    struct Photo {
        Notice notice;
        Shot shot;
        bool isLate = false;   // of an earlier shot, or of one that was given up
        bool isWanted = false; // its download has begun, so it is no file beside a JPEG
        int refusals = 0;
    };

    // A picture may be announced twice: as a new object and as one that waits to be fetched, or with a copy on the
    // camera's card. False: we have it already, and only its confirmation may be missing.
    bool announce(const Notice &notice);

    // The shutter is about to fire: what is announced by now belongs to earlier shots.
    void startShot(const Shot &shot);
    void shutterFired() { shotIsOpen_ = true; }
    void shutterRefused() { shot_.reset(); }        // what comes now was taken by hand
    void closeShot() { shotIsOpen_ = false; }       // its photo is here, or was given up
    bool shotIsOpen() const { return shotIsOpen_; } // the shutter has fired, and its photo has not arrived

    bool isAnnounced() const;          // something of the latest shot
    bool isPhotoAnnounced() const;     // and maybe its JPEG
    std::optional<Photo> best() const; // of the latest shot: its JPEG if there is one

    QList<Photo> takeLate(); // all that nobody waits for any more
    bool isEmpty() const { return photos_.isEmpty(); }

    // A RAW file beside its JPEG that we have, or a second copy of a photo.
    bool isNeedless(const Photo &photo) const;

    void want(const Notice &notice);
    void refused(const Notice &notice); // by the camera; the third time it is given up
    void keep(const Notice &notice);    // it is on the disk
    void forget(const Notice &notice);

private:
    Photo *find(quint32 handle);
    bool isKept(const Notice &notice) const;

    QList<Photo> photos_;
    QList<Notice> kept_;       // since the shutter fired: they may be announced again
    std::optional<Shot> shot_; // the latest, until its photo is here; what comes then was taken by hand
    bool shotIsOpen_ = false;
};
