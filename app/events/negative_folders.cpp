#include "events/negative_folders.h"

#include "base/files.h"
#include "base/worker.h"
#include "platform/app_paths/app_paths.h"

#include <QDir>
#include <sys/stat.h>
#include <unistd.h>

namespace {

QByteArray readWhole(const QString &photo) {
    const QByteArray content = readFile(photo);
    if (content.isEmpty() || content.size() != QFileInfo(photo).size())
        throw std::runtime_error(("无法读取 " + photo).toStdString());
    return content;
}

// The booth's own folders get links only, since copies would fill the system's disk. Others are not made together with
// those above them: their disk may be pulled.
void keep(const QString &photo, const QString &folder, const QString &name, bool isOwn) {
    const bool isThere = QDir(folder).exists() || (isOwn ? QDir().mkpath(folder) : QDir().mkdir(folder));
    if (!isThere) throw std::runtime_error(("无法访问 " + folder).toStdString());
    const QString target = folder + "/" + name, fresh = target + ".new";
    const QByteArray from = QFile::encodeName(photo), to = QFile::encodeName(fresh);
    QFile::remove(fresh);
    const bool isLinked = ::link(from, to) == 0 || (isOwn && QFile::exists(photo) && ::symlink(from, to) == 0);
    if (!isLinked) return replaceFile(target, readWhole(photo));
    ::chmod(from, 0444); // a program that changes the negative in place would change the archive's photo
    moveSynced(fresh, target);
    QFile::remove(fresh); // left if the target is a link to this photo already
}

} // namespace

NegativeFolders::NegativeFolders(EventService &events, EventFolders &folders, PhotoArchive &archive,
                                 const QString &dataFolder) {
    connect(&archive, &PhotoArchive::photoSaved, this, [this, &events, &folders, dataFolder](const SavedPhoto &photo) {
        const Event *const event = events.find(photo.group.event.eventId);
        if (photo.kind != PhotoKind::Original || !event || event->negativeFolder.isEmpty()) return;
        const QString folder = expandHome(event->negativeFolder);
        if (folder == QFileInfo(photo.path).path()) return;
        // Several events may share the folder, and their numbers repeat.
        const QString name =
            nameWithoutNumber(photo.group.batch, photo.kind, photo.index, {}, "." + QFileInfo(photo.path).suffix());
        const auto work = [path = photo.path, folder, name, isOwn = folder.startsWith(dataFolder + "/")] {
            keep(path, folder, name, isOwn);
        };
        const auto copy = [&folders, work]() -> QCoro::Task<> {
            auto copying = async::inOwnThread(work);
            co_await copying;
            folders.setProblem(EventFolders::Negatives, {});
        };
        auto copying = async::withTimeout(copies_.run(copy), folders.diskPatience(), "磁盘没有响应");
        async::detach(this, std::move(copying), [&folders](const QString &problem) {
            folders.setProblem(EventFolders::Negatives, "底片未能存入活动的文件夹：" + problem);
        });
    });
}
