#include "events/negative_folders.h"

#include "base/files.h"
#include "base/worker.h"
#include "platform/app_paths/app_paths.h"

#include <QDir>
#include <unistd.h>

namespace {

bool linkTo(const QString &photo, const QString &target) {
    const QString fresh = target + ".new";
    QFile::remove(fresh);
    if (::link(QFile::encodeName(photo).constData(), QFile::encodeName(fresh).constData()) != 0) return false;
    moveSynced(fresh, target);
    return true;
}

// The booth's own folders get no copies, which would fill the system's disk. Others are not made together with those
// above them: their disk may be pulled.
void keep(const QString &photo, const QString &folder, const QString &name, bool isOwn) {
    const bool isThere = QDir(folder).exists() || (isOwn ? QDir().mkpath(folder) : QDir().mkdir(folder));
    if (!isThere) throw std::runtime_error(("无法访问 " + folder).toStdString());
    const QString target = folder + "/" + name;
    if (!linkTo(photo, target) && !isOwn) replaceFile(target, readFile(photo));
}

} // namespace

NegativeFolders::NegativeFolders(EventService &events, PhotoArchive &archive, const QString &dataFolder) {
    connect(&archive, &PhotoArchive::photoSaved, this, [this, &events, dataFolder](const SavedPhoto &photo) {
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
        const auto copy = [this, work]() -> QCoro::Task<> {
            auto copying = async::inWorker(work);
            co_await copying;
            problem_.clear();
        };
        async::detach(this, copies_.run(copy), [this](const QString &problem) {
            if (std::exchange(problem_, problem) != problem) emit failed("底片未能存入活动的文件夹：" + problem);
        });
    });
}
