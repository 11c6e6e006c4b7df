/*
 * Judges paths by their text alone, without looking at the disk.
 */
#include "templates/inside/asset_path.h"

#include <QStringList>

bool isAbsolutePath(const QString &path) {
    if (path.startsWith('/')) return true;
    if (path.size() < 3) return false;
    const QChar drive = path[0].toLower();
    return drive >= 'a' && drive <= 'z' && path[1] == ':' && (path[2] == '\\' || path[2] == '/');
}

bool isLibraryOrOwnAsset(const QString &name) {
    const bool namesAFile = name.contains('/') || name.contains('\\');
    // Only a whole part ".." is refused: "assets/a..b.png" passes, "assets/../b.png" doesn't. A
    // name without slashes counts as one of the library.
    return !namesAFile || (name.startsWith("assets/") && !name.contains('\\') && !name.split('/').contains(".."));
}
