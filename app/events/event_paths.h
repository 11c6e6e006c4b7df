#pragma once

#include "events/event.h"

// The two folders that an event's record names: for what the camera shot, and for finished prints.

QString defaultNegativeFolder(const QString &dataFolder, const QString &eventName);
QString compositeFolderOf(const Event &event); // empty if the event has no folder at all

// Makes the folder for what the camera shoots, while the operator who typed it can still read that it can't be done.
// Blocks and throws.
void makeNegativeFolder(const QString &folder);

// The first releases kept events in the user's documents. A folder's path changes only where the files have moved too.
// Touches the disk. True if something changed.
bool followMovedFolders(Event &event, const QString &dataFolder);
