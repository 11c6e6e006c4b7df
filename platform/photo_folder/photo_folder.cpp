/*
 * Stores photos under unique names and clears old ones away. savePhoto() tries the given folder
 * first; if that fails, it starts a sweep in a worker thread and falls back to a folder in memory.
 * The first characters of a name mark the program run and its steady-clock day, and the sweep
 * reads them to spare recent photos whatever the file dates say.
 */
#include "platform/photo_folder/photo_folder.h"

#include "base/files.h"
#include "base/problem.h"

#include <QDir>
#include <QStorageInfo>
#include <QThreadPool>
#include <QUuid>

using std::chrono::steady_clock;

namespace {

QString newId() { return QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper(); }

// Begins the names of what this program writes on a day, by a clock that nobody sets.
QString markAt(steady_clock::time_point time) {
    // Drawn once per run, so files of an earlier run don't match and are judged by their date. On
    // day 20 the mark is these four characters and 0014.
    static const QString program = newId().first(4);
    const qint64 day = std::chrono::floor<std::chrono::days>(time.time_since_epoch()).count();
    return program + QStringLiteral("%1").arg(day, 4, 16, QChar('0')).toUpper();
}

QString folderInMemory() { return photoFolder(qEnvironmentVariable("XDG_RUNTIME_DIR")); }

} // namespace

QString photoFolder(const QString &dataFolder) { return dataFolder + "/snapkiosk_raw"; }

bool liesInMemory(const QString &path) {
    // The slash keeps out neighbours whose names merely begin the same.
    return qEnvironmentVariableIsSet("XDG_RUNTIME_DIR") && path.startsWith(folderInMemory() + '/');
}

QString savePhoto(const QString &folder, const QString &name, const QByteArray &photo) {
    const QString mark = markAt(steady_clock::now());
    // The mark replaces the first eight characters of a fresh id; the rest keeps equal camera
    // names apart.
    const QString file = mark + newId().mid(mark.size()) + '_' + (name.isEmpty() ? "capture.jpg" : name);
    const auto saveIn = [&](const QString &place) {
        QDir().mkpath(place);
        replaceFile(place + '/' + file, photo);
        return place + '/' + file;
    };
    QString problem;
    try {
        return saveIn(folder);
    } catch (const std::exception &error) {
        problem = QString::fromUtf8(error.what());
    }
    // Makes room for later photos; this one doesn't wait for it.
    sweepPhotosInWorker(folder);
    try {
        if (qEnvironmentVariableIsSet("XDG_RUNTIME_DIR")) return saveIn(folderInMemory());
    } catch (const std::exception &) {
    }
    throw Problem("照片无法保存，磁盘可能已满", photoNotSaved, problem);
}

void sweepPhotoFolder(const QString &folder, const QDateTime &now, const std::function<qint64()> &bytesFree,
                      steady_clock::time_point steadyNow) {
    constexpr qint64 enough = 5'000'000'000;
    // Two marks, since a photo taken just before the day changes would otherwise lose its
    // protection minutes later.
    const QString today = markAt(steadyNow), yesterday = markAt(steadyNow - std::chrono::days(1));
    for (const QFileInfo &file : QDir(folder).entryInfoList(QDir::Files, QDir::Time | QDir::Reversed)) {
        if (file.fileName().startsWith(today) || file.fileName().startsWith(yesterday)) continue;
        const bool isOld = file.lastModified() < now.addDays(-30);
        // The oldest come first, so once one may stay, all behind it may too. Free space is asked
        // anew before each removal that age alone doesn't decide.
        if (!isOld && (file.lastModified() > now.addDays(-1) || bytesFree() >= enough)) return;
        QFile::remove(file.filePath());
    }
}

void sweepPhotosInWorker(const QString &folder) {
    // The folder is copied, because the task may outlive the caller's string.
    QThreadPool::globalInstance()->start([folder] {
        sweepPhotoFolder(folder, QDateTime::currentDateTime(),
                         [&folder] { return QStorageInfo(folder).bytesAvailable(); });
    });
}
