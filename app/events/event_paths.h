#pragma once

#include "events/event.h"

// The two folders that an event's record names: for what the camera shot, and for finished prints.

QString defaultNegativeFolder(const QString &dataFolder, const QString &eventName);
QString compositeFolderOf(const Event &event); // empty if the event has no folder at all

// Makes the folder for what the camera shoots, while the operator who typed it can still read that it can't be done.
// Blocks and throws.
void makeNegativeFolder(const QString &folder);

// The booth's data may come whole from another computer or user: what lay in a data folder that has gone lies in
// today's. Touches the disk, as the next one does.
QString followMovedData(const QString &path, const QString &dataFolder);

// The same for all that an event's record names. The first releases also kept events in the user's documents; such a
// path changes only where the files have moved too. True if something changed.
bool followMovedFolders(Event &event, const QString &dataFolder);
