#pragma once

#include "events/event.h"

// All files below the folder that surely belong to the event: those in a folder whose event.json names it, and those
// whose own name does. What belongs to another event is left alone, even inside. Sorted; blocks.
QStringList eventFilesBelow(const QString &folder, const QString &eventId);

// What must go where a photo or video goes: its record and sidecars, a video's cover, and what lies of a camera's photo
// in its event's folder for handing over. Blocks, and needs the photo itself.
QStringList companionsOf(const QString &photo, const QString &negativeFolder);
