#pragma once

#include "events/photo_records.h"

// The folder of an event's photos, below one of the booth's roots. All of this blocks: call it in a worker.

// As close to the event's name as a file system takes it.
QString eventFolderName(const EventManifest &event);

// Where folders of events lie. One on a disk that was pulled must never be made anew: its photos would land behind the
// disk's mount point.
struct PhotoRoot {
    enum WhenMissing { Make, MakeInItsFolder, IsGone };

    QString path;
    WhenMissing whenMissing = IsGone;
};

struct EventFolder {
    QString path;
    QString root;
    QString problem; // why it doesn't lie in the first root; empty if it does
};

// The event's folder in one of the roots, or a new one in the first root that can be written; with its subfolders and
// manifest. Throws if there is no such root.
EventFolder ensureEventFolder(const EventManifest &event, const QList<PhotoRoot> &roots);

// All folders of the event: after trouble with a disk there may be several.
QStringList findEventFolders(const QString &eventId, const QStringList &roots);
