#pragma once

#include "events/event.h"

#include <QSet>

// All files below the folder that surely belong to the event: those in a folder whose event.json names it, and those
// whose own name does. What belongs to another event is left alone, even inside. Sorted; blocks.
QStringList eventFilesBelow(const QString &folder, const QString &eventId);

// The files in the folder that are hard links to some of these or these themselves: photos that were laid there for
// handing over. Blocks.
QStringList linksIn(const QString &folder, const QSet<QString> &files);
