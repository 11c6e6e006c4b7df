#pragma once

#include "photos/photo_names.h"

// A photo's path changes when its disk, the booth's data or the event's folder is moved, and copies have several.

// By this it is known again within its event or batch: the folder of its kind, and its own name.
inline QString placeInEvent(const QString &photo) { return photo.section('/', -2); }

// The batch under which the album and the cloud have it; empty if there is none. Older releases gave each session a
// folder, whose photos don't all name it. Blocks.
BatchId batchInAlbum(const QString &photo);

// Its path now: as it was, or else below one of the folders where events lie. Blocks.
QString whereItLies(const QString &photo, const QStringList &roots);
