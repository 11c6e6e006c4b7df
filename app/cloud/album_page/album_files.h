#pragma once

#include "photos/photo_search.h"

#include <QStringList>

// Copies pictures into the folder of an event's finished prints, each under a name of its own, and leaves out what is
// no picture. Blocks: call it in a worker.
struct AddedPhotos {
    int count = 0;   // with those that were there already
    QString problem; // why another one couldn't be copied
};
AddedPhotos addPhotosToEventAlbum(const QString &folder, const QStringList &files);

// Removes photos and videos with all that belongs to them, also from the event's folders for handing over, and with
// their copies among `present`, all that the event has on any disk. A finished print lies among the event's `prints`
// once more, from where guests order copies: it goes there, too. Blocks.
struct PhotoRemoval {
    BatchId batch;
    QString path;
    QStringList prints;     // finished ones that went with it, in all places: guests may have ordered copies from any
    QSet<QString> photoIds; // of the finished ones, if no other is left of them
    QStringList left;       // the files that can't be removed: the photo itself, or what belongs to it
};
QList<PhotoRemoval> removeFromEventAlbum(const QList<FoundPhoto> &photos, const QList<FoundPhoto> &present,
                                         const QStringList &prints, const QStringList &negativeFolders);
