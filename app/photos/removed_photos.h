#pragma once

#include "photos/photo_names.h"

#include <QHash>

// The photos that people have deleted from an event's album. Copies may lie on a disk that was away then: they stay off
// phones, out of the cloud and the gallery when it comes back. One that was made anew since is another photo. The list
// lies with the booth's own photos (EventFolders::fallback()). Blocks.
class RemovedPhotos {
public:
    explicit RemovedPhotos(const QString &folder);
    bool contains(const QString &eventId, const QString &photo) const;

    struct Removal {
        BatchId batch; // empty if the photo belonged to none
        QString photo;
    };
    static void add(const QString &folder, const QString &eventId, const QList<Removal> &removals);

private:
    struct Known {
        BatchId batch;
        qint64 time; // in ms
    };
    QMultiHash<std::pair<QString, QString>, Known> known_; // by event and place in it
};
