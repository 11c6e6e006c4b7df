#pragma once

#include "cloud/uploads/upload_task.h"

#include <QUrl>
#include <QtQml/qqmlregistration.h>

// One way on which guests reach their photos.
struct AlbumAddressOption {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString way MEMBER way)
    Q_PROPERTY(QString host MEMBER host)
    Q_PROPERTY(QString address MEMBER address)

public:
    QString way;     // "cloud" and "public" from anywhere, "venue" from the same Wi-Fi
    QString host;    // the booth's, in the venue
    QString address; // for the code, and for people to copy

    bool operator==(const AlbumAddressOption &) const = default;
};

// Where the album of this booth answers.
struct AlbumReach {
    QString publicUrl; // empty: no tunnel
    QStringList lanAddresses;
    int port = 0;
};

// The ways to one page: the cloud's first, unless its link is empty, then those to this booth's own album.
QList<AlbumAddressOption> albumAddressOptions(const QUrl &cloud, const AlbumReach &reach, const QString &path);

QString eventAlbumPath(const QString &eventId);
// One guest's photos. With the event in its name it is found before the first photo is there, and from anywhere; some
// old sessions have none.
QString sessionAlbumName(const QString &eventId, const QString &batch);
QString sessionAlbumPath(const QString &eventId, const QString &batch);

// How far photos are on their way to the cloud.
struct EventUploadSummary {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString state MEMBER state)
    Q_PROPERTY(double progress MEMBER progress)

public:
    QString state; // "uploading", "success", "partial" or "failed"; empty: nothing goes there
    double progress = 0;

    bool operator==(const EventUploadSummary &) const = default;
};

// Counts one task after the other, so that a look at the whole queue serves all events.
class UploadTally {
public:
    void add(const UploadTask &task);
    EventUploadSummary summary() const;

private:
    int all_ = 0, done_ = 0, broken_ = 0;
    double progress_ = 0;
};
