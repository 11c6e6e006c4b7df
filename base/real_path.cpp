/*
 * Brings folder paths into one form and compares such forms as plain text.
 */
#include "base/real_path.h"

#include <QDir>

// Disks from other systems take "Fotos" and "fotos" for one folder.
QString realPath(const QString &folder) {
    QString there = QDir::cleanPath(QFileInfo(folder.trimmed()).absoluteFilePath()), missing;
    // Only an existing path has a canonical form, so the missing end is set aside and added again.
    while (!QFileInfo(there).isDir() && there != "/") {
        missing.prepend("/" + QFileInfo(there).fileName());
        there = QFileInfo(there).path();
    }
    return QDir::cleanPath(QFileInfo(there).canonicalFilePath() + missing).toLower();
}

bool isWithin(const QString &path, const QString &folder) {
    // The slash keeps "/ab" from counting as within "/a".
    return path == folder || path.startsWith(folder.endsWith('/') ? folder : folder + "/");
}
