#pragma once

#include "gallery/gallery_item.h"
#include "photos/photo_search.h"

// The photos that a print was made from, with all else of their batch, in the order in which people look at them:
// prints, animations, the camera's photos, retouched ones. They are gathered from all folders of the event, since a
// batch lies in several after trouble with a disk. Empty if they can't be told for sure. Blocks.
QList<FoundPhoto> photosBehind(const GalleryItem &print, const QStringList &roots);

// One photo in the print, by its files.
struct Shot {
    QString original;
    QString retouched; // as the guest got it; empty if it wasn't
};

// In the order of the template's places; empty if the originals are gone. Throws if only some of them are: all later
// ones would move up. Blocks.
QList<Shot> shotsBehind(const GalleryItem &print, const QStringList &roots);

// The batch that the print came from, where its photos lie now: their disk may have another path since.
GroupReference groupBehind(const GalleryItem &print, const QStringList &roots);

// Whether this batch is an import's, by its record. `proven` is the batch that the print's own record stands for.
bool isImportBatch(const GroupReference &group, const std::optional<BatchId> &proven);
