/*
 * Measures, tests and clears the folders for photos and cached files. bytesBelow() does the
 * counting for both measure(), which adds the figures of the disk, and clearCache(), which needs a
 * folder's size before removing it. Sizes are file lengths, not the blocks used on the disk.
 */
#include "core/storage_tools.h"

#include "base/problem.h"
#include "core/process_status.h"

#include <QDateTime>
#include <QDir>
#include <QStorageInfo>
#include <filesystem>
#include <set>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace {

// An error ends the walk and the bytes counted so far are returned, so a folder that doesn't exist
// gives 0.
qint64 bytesBelow(const fs::path &folder) {
    qint64 bytes = 0;
    std::set<std::pair<dev_t, ino_t>> linked; // a photo for handing over is the archive's under a second name
    std::error_code error;
    fs::recursive_directory_iterator entry(folder, fs::directory_options::skip_permission_denied, error), end;
    for (; !error && entry != end; entry.increment(error)) {
        struct stat facts;
        // lstat() doesn't follow symbolic links, so what they point to is not counted.
        if (::lstat(entry->path().c_str(), &facts) != 0 || !S_ISREG(facts.st_mode)) continue;
        // A file with several names counts only where its device and inode are first met: a 5 MB
        // photo with two names below this folder adds 5 MB, not 10.
        if (facts.st_nlink == 1 || linked.emplace(facts.st_dev, facts.st_ino).second) bytes += facts.st_size;
    }
    return bytes;
}

} // namespace

storage::Usage storage::measure(const QString &folder) {
    Usage usage{bytesBelow(folder.toStdString())};
    QString place = folder; // it is made with the first photo
    // Climbs to the nearest folder that exists, as only that can tell its disk. The second test
    // ends the climb where a path is its own parent.
    while (!QFileInfo::exists(place) && QFileInfo(place).path() != place)
        place = QFileInfo(place).path();
    const QStorageInfo disk(place);
    if (disk.isValid()) {
        usage.diskTotal = disk.bytesTotal();
        usage.diskFree = disk.bytesAvailable();
    }
    return usage;
}

void storage::checkWritable(const QString &folder) {
    const QString probe = folder + "/.qinglan_write_test";
    // mkpath() also creates the folder itself if needed, and that stays; only the probe is
    // removed.
    if (!QDir().mkpath(probe) || !QDir().rmdir(probe)) throw Problem("该文件夹不可写，请选择其他位置", "not_writable");
}

qint64 storage::clearCache(const AppPaths &paths) {
    const QDateTime start = QDateTime::currentDateTime().addMSecs(-processAge().count());
    const QString temporary = paths.temporaryFolder();
    qint64 freed = 0;
    for (const QString &place : {paths.cacheFolder(), temporary})
        for (const QFileInfo &entry :
             QDir(place).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)) {
            const QString path = entry.filePath();
            // The temporary folder can lie inside the cache folder. It is passed over here because
            // its own round applies the age test.
            if (path == temporary || path == paths.updatesFolder()) continue;
            // What has changed since this program started may still be in use by it.
            if (place == temporary && entry.lastModified() >= start) continue;
            const bool isFolder = entry.isDir() && !entry.isSymLink();
            // Measured before the removal, while there is something to measure. For a link only
            // the link goes, so it counts as 0.
            const qint64 size = isFolder ? bytesBelow(path.toStdString()) : entry.isSymLink() ? 0 : entry.size();
            // A folder that could be removed only in part adds nothing to the sum.
            if (isFolder ? QDir(path).removeRecursively() : QFile::remove(path)) freed += size;
        }
    return freed;
}

QString storage::sizeText(qint64 bytes) {
    if (bytes < 1) return "0 B";
    const QStringList units = {"B", "KB", "MB", "GB", "TB"};
    double size = double(bytes);
    int unit = 0;
    // Stops at TB, the last unit. 1536 bytes give "1.5 KB"; plain bytes and values from 100 up
    // have no decimal, as in "150 MB".
    for (; size >= 1024 && unit < 4; ++unit)
        size /= 1024;
    return QString::number(size, 'f', unit > 0 && size < 100 ? 1 : 0) + " " + units[unit];
}
