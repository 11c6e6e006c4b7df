#pragma once

#include <QString>

// "/…" or "C:\…"
bool isAbsolutePath(const QString &path);

// Whether a picture's name leads to the library or to the assets we ship, and nowhere else on this machine.
bool isLibraryOrOwnAsset(const QString &name);
