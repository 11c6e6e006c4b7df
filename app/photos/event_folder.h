#pragma once

#include "photos/photo_records.h"

// The folder of an event's photos, below one of the booth's roots. All of this blocks: call it in a worker.

// As close to the event's name as a file system takes it.
QString eventFolderName(const EventManifest &event);

// Where folders of events lie. Where a disk was pulled, photos would land behind its mount point.
struct PhotoRoot {
    QString path;
    bool isOwn = false; // made together with the folders above it
    QString disk = {};  // the mount point of the disk on which it lay before; empty if nobody knows
};

QString mountPointOf(const QString &root); // of the disk on which it lies now

// Its disk was pulled.
bool isAway(const PhotoRoot &root);

// Makes it if it isn't there. Throws where its disk was pulled or takes no folder.
void makeRoot(const PhotoRoot &root);

struct EventFolder {
    QString path;
    QString root;
    QString disk;    // of the root
    QString problem; // why it doesn't lie in the first root; empty if it does
};

// The event's folder in one of the roots, or a new one in the first root that can be written; with its subfolders and
// manifest; the mark ends the name of a new one. Throws if there is no such root.
EventFolder ensureEventFolder(const EventManifest &event, const QList<PhotoRoot> &roots, const QString &mark = {});

// All folders of the event: after trouble with a disk there may be several.
QStringList findEventFolders(const QString &eventId, const QStringList &roots);
