/*
 * Maps a photo's path to a small JPEG in a folder, making the JPEG on demand. A request looks on
 * disk first, then joins a making of the same file that already runs, and otherwise waits for a
 * free place on the photo's disk and does the work in a thread. One lock guards the running
 * makings and the count per disk; it is released while a picture is made.
 */
#include "cloud/album/album_thumbnails.h"

#include "base/files.h"
#include "photos/photo_names.h"
#include "pictures/photo_codec.h"
#include "pictures/thumbnails.h"
#include "platform/worker_pool/own_thread.h"

#include <QBuffer>
#include <QDir>
#include <sys/stat.h>
#include <thread>

using namespace std::chrono_literals;

namespace {

constexpr int width = 500, quality = 70, atOnce = 2, madeBetweenLooks = 256;
constexpr qsizetype mostFiles = 50'000;
constexpr qint64 mostBytes = 2LL << 30;
constexpr auto patience = 20s;

bool isThere(const QString &file) { return QFileInfo(file).size() > 0; } // a power cut leaves empty ones

QString hashOf(const QString &photo) { return sha256Hex(photo).first(32); }

QByteArray smallPicture(const QByteArray &photo) {
    const OnOwnThread alone;
    const QSize size = photoSize(photo);
    // An upright photo gets a larger limit, which keeps its width near 500: 3000 x 4000 gives 500
    // * 4000 / 3000 = 666.
    const int longSide = size.height() > size.width() ? width * size.height() / std::max(size.width(), 1) : width;
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    if (!decodePhoto(photo, longSide).save(&file, "JPG", quality)) throw std::runtime_error("no JPEG of it");
    return file.data();
}

} // namespace

QString AlbumThumbnails::of(const QString &photo) {
    struct stat facts {};
    if (::stat(QFile::encodeName(photo).constData(), &facts) != 0) return lastKnown(photo);
    const QString state =
        QString("%1-%2-%3.jpg").arg(facts.st_size).arg(facts.st_mtim.tv_sec).arg(facts.st_mtim.tv_nsec);
    const QString path = folder_ + "/" + hashOf(photo) + "-" + state;
    if (isThere(path)) return path;

    std::unique_lock lock(mutex_);
    if (const auto running = making_.find(path); running != making_.end()) {
        const std::shared_future<QString> result = *running;
        lock.unlock();
        return result.wait_for(patience) == std::future_status::ready ? result.get() : QString();
    }
    std::promise<QString> promise;
    making_.insert(path, promise.get_future().share());
    const Disk disk = facts.st_dev;
    QString made;
    // If no place comes free in time, made stays empty, and those who joined this making get the
    // same empty answer.
    if (changed_.wait_for(lock, patience, [&] { return busy_[disk] < atOnce; })) {
        ++busy_[disk];
        lock.unlock();
        try { // a guest's own thread is too small for it
            std::thread([&] { made = madeOf(photo, path); }).join();
        } catch (const std::system_error &error) {
            qWarning().noquote() << "[CloudAlbum] 缩略图生成失败:" << photo << error.what();
        }
        lock.lock();
        --busy_[disk];
    }
    // The entry goes under the same lock that sets the result, so a request after a failure starts
    // afresh instead of finding a spent result.
    making_.remove(path);
    promise.set_value(made);
    changed_.notify_all();
    return made;
}

QString AlbumThumbnails::madeOf(const QString &photo, const QString &path) {
    try {
        if (isThere(path)) return path; // since we looked
        const QByteArray picture = smallPicture(readFile(photo));
        QDir().mkpath(folder_);
        // The rename gives a complete file its final name in one step, so of() can't meet half a
        // JPEG. The ending .new also keeps it out of the search in lastKnown().
        const QString unfinished = path + ".new";
        QFile file(unfinished); // lost in a power cut, it is made again
        if (!file.open(QIODevice::WriteOnly) || file.write(picture) != picture.size() || !file.flush())
            throw std::runtime_error(file.errorString().toStdString());
        file.close();
        if (std::rename(QFile::encodeName(unfinished), QFile::encodeName(path)) != 0)
            throw std::runtime_error("it can't be kept");
        // This holds for the 1st picture since the start, then the 257th, the 513th and so on.
        if (made_++ % madeBetweenLooks == 0) removeOldestFiles(folder_, mostFiles, mostBytes, path);
        return path;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CloudAlbum] 缩略图生成失败:" << photo << error.what();
        return photo;
    }
}

QString AlbumThumbnails::lastKnown(const QString &photo) const {
    // Without the photo its size and time are unknown, so the hash alone has to match; QDir::Time
    // puts the latest first.
    const QStringList known = QDir(folder_).entryList({hashOf(photo) + "-*.jpg"}, QDir::Files, QDir::Time);
    return known.isEmpty() ? QString() : folder_ + "/" + known.first();
}
