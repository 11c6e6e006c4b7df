#pragma once

#include "gallery/gallery_item.h"

#include <QDateTime>
#include <QHash>

// Reads finished prints from the folders where they lie. The files are the only truth: what was read is remembered with
// the folder's times, so that the next scan reads only what has changed. All of this blocks.

struct ScannedFolder {
    qint64 changed = 0, factsChanged = 0; // the times of the folder and its .photo-info; 0: read it again in any case
    QStringList below;
    GalleryItems prints;
};
using ScannedFolders = QHash<QString, ScannedFolder>; // by path

// Where prints lie: the folder of one or several events, or a root with the folders of photos.
struct GalleryPlace {
    QString path;
    bool isRoot = false;
    bool operator==(const GalleryPlace &) const = default;
};

// Nothing when the file is no print. What it was before tells of a copy beside its batch's photos whose it is.
GalleryItemRef readPrint(const QString &path, const GalleryItemRef &before = nullptr);

// All folders below the place, which takes over from `known` what is unchanged. What can't be read is left out.
// `eventsByFolder` names the events of folders that have lost their own word for it.
ScannedFolders scanPlace(const GalleryPlace &place, const ScannedFolders &known,
                         const QHash<QString, QString> &eventsByFolder = {});

// The prints themselves. Copies beside a batch's photos count only where the event's own print is missing.
GalleryItems printsIn(const ScannedFolders &folders);

// Between two starts. Nothing comes of a damaged or older file.
void writeScan(const QString &path, const ScannedFolders &folders);
ScannedFolders readScan(const QString &path);
