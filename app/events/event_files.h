#pragma once

#include "events/event.h"

// All files below the folder that surely belong to the event: those in a folder whose event.json names it, and those
// whose own name does. What belongs to another event is left alone, even inside. Sorted; blocks.
QStringList eventFilesBelow(const QString &folder, const QString &eventId);

// Where a camera's photo has its place in a folder for handing over. Empty for other pictures.
QString negativeOf(const QString &photo, const QString &folder);

// The event's usual folder for handing over if its photos have a disk of their own.
QString negativesBeside(const QString &photo);

// What must go where a photo or video goes: its record and sidecars, a video's cover, and what lies of a camera's photo
// for handing over, in its event's folders and beside the photos. Blocks, and needs the photo itself.
QStringList companionsOf(const QString &photo, const QStringList &negativeFolders);
