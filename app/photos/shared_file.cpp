/*
 * Gives a photo a second name by a hard link, or copies it where linking fails.
 */
#include "photos/shared_file.h"

#include "base/files.h"
#include "base/problem.h"

#include <QFile>
#include <sys/stat.h>
#include <unistd.h>

static bool linkFile(const QString &from, const QString &to) {
    const QString fresh = to + ".link";
    QFile::remove(fresh);
    // A link can't take a name in use, so it gets a fresh one and is then moved over the target.
    if (::link(QFile::encodeName(from).constData(), QFile::encodeName(fresh).constData()) != 0) return false;
    moveSynced(fresh, to);
    QFile::remove(fresh); // it stays when both are the same file already
    return true;
}

void shareFile(const QString &from, const QString &to) {
    if (linkFile(from, to)) return;
    replaceFile(to, readPhoto(from));
}

bool isShared(const QString &path) {
    struct stat facts {};
    return ::stat(QFile::encodeName(path).constData(), &facts) == 0 && facts.st_nlink > 1;
}

QByteArray readPhoto(const QString &path) {
    const QByteArray photo = readFile(path);
    // An empty file counts as unreadable, so shareFile() never replaces a photo by nothing.
    if (photo.isEmpty()) throw Problem("无法读取照片：" + path);
    return photo;
}
