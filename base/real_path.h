#pragma once

#include <QString>

// One form for all the ways to name a folder, to compare them: without links, in small letters, also of a folder that
// isn't there yet. Blocking.
QString realPath(const QString &folder);

// Of two such forms: whether one is the other or lies below it.
bool isWithin(const QString &path, const QString &folder);
