#pragma once

#include "photos/photo_search.h"

#include <QStringList>

// Copies pictures into the folder of an event's finished prints, each under a name of its own, and says how many. What
// is no picture or can't be read is left out. Blocks: call it in a worker.
int addPhotosToEventAlbum(const QString &folder, const QStringList &files);

// Removes photos and videos with all that belongs to them, also from the event's folder for handing over. A finished
// print lies among the event's `prints` once more, from where guests order copies: it goes there, too, and one in an AI
// style with the photos that were painted for it. Blocks.
struct PhotoRemoval {
    BatchId batch;
    QString path;
    QStringList prints; // finished ones that went with it, in both places: guests may have ordered copies from either
    QStringList left;   // the files that can't be removed: the photo itself, or what belongs to it
};
QList<PhotoRemoval> removeFromEventAlbum(const QList<FoundPhoto> &photos, const QStringList &prints,
                                         const QString &negativeFolder);
