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
    if (content.isEmpty() || content.size() != QFileInfo(photo).size()) throw Problem(("无法读取 " + photo));
    return content;
}

// The booth's own folders get links only, since copies would fill the system's disk. Others are not made together with
// those above them: their disk may be pulled.
void keep(const QString &photo, const QString &folder, const QString &name, bool isOwn) {
    if (!QFile::exists(photo)) return; // deleted meanwhile
    const bool isThere = QDir(folder).exists() || (isOwn ? QDir().mkpath(folder) : QDir().mkdir(folder));
    if (!isThere) throw Problem(("无法访问 " + folder));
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

NegativeFolders::NegativeFolders(EventService &events, EventFolders &folders, PhotoArchive &archive, QString dataFolder)
    : events_(events), folders_(folders), dataFolder_(std::move(dataFolder)) {
    connect(&archive, &PhotoArchive::photoSaved, this, &NegativeFolders::copy);
    retry_.setSingleShot(true);
    retry_.setInterval(6 * folders.diskPatience());
    connect(&retry_, &QTimer::timeout, this, [this] {
        const auto missing = std::exchange(missing_, {});
        for (const SavedPhoto &photo : missing)
            copy(photo);
    });
}

void NegativeFolders::copy(const SavedPhoto &photo) {
    const Event *const event = events_.find(photo.group.event.eventId);
    if (photo.kind != PhotoKind::Original || !event || event->negativeFolder.isEmpty()) return;
    const QString folder = expandHome(event->negativeFolder);
    if (folder == QFileInfo(photo.path).path()) return;
    // Several events may share the folder, and their numbers repeat.
    const QString name =
        nameWithoutNumber(photo.group.batch, photo.kind, photo.index, {}, "." + QFileInfo(photo.path).suffix());
    ++running_;
    const auto inTurn = [this, photo, folder, name] { return copyNow(photo, folder, name); };
    async::detach(this, copies_.run(folder, inTurn), [](const Problem &) {});
}

// Waits as long as the disk takes, or a late copy could replace a newer one.
QCoro::Task<> NegativeFolders::copyNow(SavedPhoto photo, QString folder, QString name) {
    const auto tell = [this](const QString &problem) {
        if (!missing_.isEmpty()) return; // the operator knows
        folders_.setProblem(EventFolders::Negatives, "底片未能存入活动的文件夹：" + problem);
    };
    QTimer patience;
    patience.setSingleShot(true);
    connect(&patience, &QTimer::timeout, this, [tell] { tell("磁盘没有响应"); });
    patience.start(3 * folders_.diskPatience());
    try {
        const bool isOwn = folder.startsWith(dataFolder_ + "/");
        auto copying = async::inOwnThread([=] { keep(photo.path, folder, name, isOwn); });
        co_await copying;
        missing_.remove(name); // an earlier shot in its place
    } catch (const std::exception &error) {
        tell(QString::fromUtf8(error.what()));
        missing_[name] = photo;
    }
    if (--running_ > 0) co_return;
    if (missing_.isEmpty())
        folders_.setProblem(EventFolders::Negatives, {});
    else if (!retry_.isActive())
        retry_.start();
}
