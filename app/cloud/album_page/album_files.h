#pragma once

#include <QStringList>

// Copies pictures into the folder of an event's finished prints, each under a name of its own, and says how many. What
// is no picture or can't be read is left out. Blocks: call it in a worker.
int addPhotosToEventAlbum(const QString &folder, const QStringList &files);
