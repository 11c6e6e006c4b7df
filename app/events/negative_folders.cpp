#include "events/negative_folders.h"

#include "base/files.h"
#include "base/single_flight.h"
#include "base/worker.h"
#include "photos/outside_inbox.h"
#include "platform/app_paths/app_paths.h"

#include <QDir>
#include <sys/stat.h>
#include <unistd.h>

namespace {

const QString missingKey = "kio_missing_negatives"; // event, batch, place in it and path, in a line each

QStringList toLines(const QMap<QString, SavedPhoto> &photos) {
    QStringList lines;
    for (const SavedPhoto &photo : photos)
        lines << QStringList{photo.group.event.eventId, photo.group.batch, QString::number(photo.index), photo.path}
                     .join('\n');
    return lines;
}

// Several events may share a folder, and their numbers repeat.
QString nameOf(const SavedPhoto &photo) {
    return nameWithoutNumber(photo.group.batch, photo.kind, photo.index, {}, "." + QFileInfo(photo.path).suffix());
}

QByteArray readWhole(const QString &photo) {
    const QByteArray content = readFile(photo);
    if (content.isEmpty() || content.size() != QFileInfo(photo).size()) throw Problem(("无法读取 " + photo));
    return content;
}

// The booth's own folders get links only, since copies would fill the system's disk.
void keep(const QString &photo, const PhotoRoot &folder, const QString &name) {
    checkOutsideInbox(folder.path);
    makeRoot(folder);
    const QString target = folder.path + "/" + name, fresh = target + ".new";
    const QByteArray from = QFile::encodeName(photo), to = QFile::encodeName(fresh);
    QFile::remove(fresh);
    const bool isLinked = ::link(from, to) == 0 || (folder.isOwn && QFile::exists(photo) && ::symlink(from, to) == 0);
    if (!isLinked) return replaceFile(target, readWhole(photo));
    ::chmod(from, 0444); // a program that changes the negative in place would change the archive's photo
    moveSynced(fresh, target);
    QFile::remove(fresh); // left if the target is a link to this photo already
}

} // namespace

NegativeFolders::NegativeFolders(PreferencesStore &preferences, EventService &events, EventFolders &folders,
                                 PhotoArchive &archive)
    : preferences_(preferences), events_(events), folders_(folders) {
    connect(&archive, &PhotoArchive::photoSaved, this, &NegativeFolders::copy);
    connect(&events, &EventService::eventReturned, this, &NegativeFolders::settle);
    retry_.setSingleShot(true);
    retry_.setInterval(6 * folders.diskPatience());
    connect(&retry_, &QTimer::timeout, this, &NegativeFolders::copyMissing);
    async::detach(this, rememberMissing(), [](const Problem &) {});
}

QCoro::Task<> NegativeFolders::rememberMissing() {
    co_await events_.load(); // with the settings
    const QStringList missing = preferences_.readTextList(missingKey).value_or(QStringList());
    for (const QString &lines : missing) {
        const QStringList parts = lines.split('\n');
        SavedPhoto photo{parts.value(3), {{parts.value(0), {}}, {}, parts.value(1)}};
        photo.index = parts.value(2).toInt();
        missing_.insert(nameOf(photo), photo);
    }
    copyMissing();
}

void NegativeFolders::copyMissing() {
    const auto missing = missing_;
    for (const SavedPhoto &photo : missing)
        copy(photo);
    if (running_ == 0) settle();
}

void NegativeFolders::setMissing(const QString &name, const std::optional<SavedPhoto> &photo) {
    if (!photo && !missing_.contains(name)) return;
    if (photo)
        missing_[name] = *photo;
    else
        missing_.remove(name);
    async::detach(this, discarded(preferences_.writeTextList(missingKey, toLines(missing_))), [](const Problem &) {});
}

void NegativeFolders::copy(const SavedPhoto &photo) {
    if (photo.kind != PhotoKind::Original) return;
    if (events_.isDeleted(photo.group.event.eventId)) return; // what it misses waits for its return
    const Event *const event = events_.find(photo.group.event.eventId);
    const QString folder = event ? expandHome(event->negativeFolder) : QString(), name = nameOf(photo);
    if (folder.isEmpty() || folder == QFileInfo(photo.path).path()) return setMissing(name, {});
    ++running_;
    const auto inTurn = [this, photo, folder, name] { return copyNow(photo, folder, name); };
    async::detach(this, copies_.run(folder, inTurn), [](const Problem &) {});
}

// Waits as long as the disk takes, or a late copy could replace a newer one.
QCoro::Task<> NegativeFolders::copyNow(SavedPhoto photo, QString folder, QString name) {
    const auto tell = [this](const QString &problem) {
        if (std::exchange(isTold_, true)) return;
        folders_.setProblem(EventFolders::Negatives, "底片未能存入活动的文件夹：" + problem);
    };
    QTimer patience;
    patience.setSingleShot(true);
    connect(&patience, &QTimer::timeout, this, [tell] { tell("磁盘没有响应"); });
    patience.start(3 * folders_.diskPatience());
    try {
        const auto keepNow = [file = photo.path, place = folders_.placeOf(folder), name] {
            const bool isDeleted = !QFile::exists(file) && QFileInfo(file).dir().exists();
            if (!isDeleted) keep(file, place, name);
            return isDeleted ? place.disk : mountPointOf(place.path);
        };
        auto copying = async::inOwnThread(keepNow);
        const QString disk = co_await copying;
        auto noting = folders_.notePlace(folder, disk);
        co_await noting;
        setMissing(name, {}); // nor an earlier shot in its place
    } catch (const std::exception &error) {
        tell(QString::fromUtf8(error.what()));
        setMissing(name, photo);
    }
    if (--running_ == 0) settle();
}

void NegativeFolders::settle() {
    const auto isWanted = [this](const SavedPhoto &photo) { return !events_.isDeleted(photo.group.event.eventId); };
    if (std::any_of(missing_.begin(), missing_.end(), isWanted)) {
        if (!retry_.isActive()) retry_.start();
        return;
    }
    isTold_ = false;
    folders_.setProblem(EventFolders::Negatives, {});
}
