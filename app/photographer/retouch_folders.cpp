#include "photographer/retouch_folders.h"

#include "base/problem.h"

#include <QDir>

namespace {

// Also of a folder that isn't there yet. Disks from other systems take "Fotos" and "fotos" for one folder.
QString realPath(const QString &folder) {
    QString there = QDir::cleanPath(QFileInfo(folder.trimmed()).absoluteFilePath()), missing;
    while (!QFileInfo(there).isDir() && there != "/") {
        missing.prepend("/" + QFileInfo(there).fileName());
        there = QFileInfo(there).path();
    }
    return QDir::cleanPath(QFileInfo(there).canonicalFilePath() + missing).toLower();
}

bool overlap(const QString &one, const QString &other) {
    const auto isIn = [](const QString &path, const QString &folder) {
        return path == folder || path.startsWith(folder.endsWith('/') ? folder : folder + "/");
    };
    return isIn(one, other) || isIn(other, one);
}

} // namespace

void checkRetouchFolders(const QString &handedOut, const QString &returned, const QString &inbox) {
    if (handedOut.trimmed().isEmpty() || returned.trimmed().isEmpty())
        throw Problem("请先配置第三方修图的导出目录和回片目录");
    const QString out = realPath(handedOut), back = realPath(returned);
    if (overlap(out, back)) throw Problem("导出目录与回片目录必须分开，不能相同或互相包含");
    if (inbox.isEmpty()) return;
    const QString photographers = realPath(inbox);
    if (overlap(out, photographers) || overlap(back, photographers))
        throw Problem("第三方修图目录不能放在摄影师收件箱内，也不能包含收件箱");
}
