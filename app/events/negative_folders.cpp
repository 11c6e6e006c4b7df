#include "events/negative_folders.h"

#include "base/worker.h"
#include "events/event_files.h"
#include "photos/outside_inbox.h"
#include "photos/shared_file.h"
#include "platform/app_paths/app_paths.h"

#include <QDir>

namespace {

// Where the photos have a disk of their own, the usual folder lies there, too: in the booth's data whole copies would
// fill the system's disk.
bool isOnWrongDisk(const PhotoRoot &folder, const QString &photo) {
    return folder.isOwn && mountPointOf(folder.path) != mountPointOf(photo);
}

void keep(const QString &photo, const PhotoRoot &folder) {
    checkOutsideInbox(folder.path);
    const QString negative = negativeOf(photo, folder.path);
    const bool isWanted = !negative.isEmpty() && QFile::exists(photo); // it may be deleted meanwhile
    if (!isWanted || folder.path == QFileInfo(photo).path()) return;
    makeRoot(folder);
    shareFile(photo, negative);
    if (isShared(negative)) // a program that changes it in place would change the archive's photo
        QFile::setPermissions(negative, QFile::ReadOwner | QFile::ReadGroup | QFile::ReadOther);
}

// What lies there already may be somebody's work by now.
QStringList missingIn(const QString &folder, const QList<FoundPhoto> &photos) {
    QStringList missing;
    for (const auto &[photo, kind] : photos)
        if (!QFileInfo::exists(negativeOf(photo, folder))) missing << photo;
    return missing;
}

// Nobody would delete them there any more. What somebody has changed is his.
void clear(const QString &folder, const QList<FoundPhoto> &photos) {
    for (const auto &[photo, kind] : photos)
        if (const QString negative = negativeOf(photo, folder);
            negative != photo && companionsOf(photo, {folder}).contains(negative))
            QFile::remove(negative);
}

} // namespace

NegativeFolders::NegativeFolders(EventService &events, const EventOfToday &today, EventFolders &folders,
                                 PhotoArchive &archive)
    : events_(events), today_(today), folders_(folders) {
    connect(&archive, &PhotoArchive::photoSaved, this, [this](const SavedPhoto &photo) {
        const QString &eventId = photo.group.event.eventId;
        if (photo.kind != PhotoKind::Original) return;
        waiting_[eventId].removeOne(photo.path);
        waiting_[eventId].prepend(photo.path); // before all that a new folder may still get
        start(copyWaiting(eventId));
    });
    connect(&events, &EventService::changed, this, &NegativeFolders::follow);
    follow();
    connect(&minute_, &QTimer::timeout, this, &NegativeFolders::retry);
    minute_.start(6 * folders.diskPatience());
}

QString NegativeFolders::folderOf(const QString &eventId) const {
    const Event *const event = events_.find(eventId);
    return event ? expandHome(event->negativeFolder) : QString();
}

void NegativeFolders::start(QCoro::Task<> work) {
    async::detach(this, std::move(work),
                  [](const Problem &problem) { qWarning().noquote() << "[NegativeFolders]" << problem.logged(); });
}

void NegativeFolders::follow() {
    for (const Event &event : events_.events()) {
        const QString folder = folderOf(event.id), former = known_.value(event.id, folder);
        known_[event.id] = folder;
        if (former != folder) start(fill(event.id, former));
    }
}

// The next couple's stick may be where the last one's was.
void NegativeFolders::retry() {
    for (const QString &eventId : waiting_.keys()) {
        if (copying_.contains(eventId)) continue;
        if (today_.isOn(eventId))
            start(copyWaiting(eventId));
        else
            waiting_.remove(eventId);
    }
}

QCoro::Task<> NegativeFolders::fill(QString eventId, QString former) {
    setProblem(eventId, {});
    auto finding = folders_.photosOf(eventId, {PhotoKind::Original});
    const QList<FoundPhoto> photos = co_await finding;
    const auto compare = [photos, folder = folderOf(eventId), former = folders_.placeOf(former)] {
        if (former.isOwn) clear(former.path, photos);
        return missingIn(folder, photos);
    };
    auto comparing = async::inOwnThread(compare);
    const QStringList missing = co_await comparing;
    for (const QString &photo : missing)
        if (!waiting_[eventId].contains(photo)) waiting_[eventId] << photo;
    auto copying = copyWaiting(eventId);
    co_await copying;
}

// Until one fails: on a full stick all of them would, beside guests. Next time the others come first, as it may be that
// photo's own fault.
QCoro::Task<> NegativeFolders::copyWaiting(QString eventId) {
    if (copying_.contains(eventId)) co_return;
    copying_ << eventId;
    const auto end = qScopeGuard([this, eventId] { copying_.remove(eventId); });
    while (!waiting_[eventId].isEmpty()) {
        const QString photo = waiting_[eventId].takeFirst();
        auto copying = copy(eventId, photo);
        const bool isDone = co_await copying;
        if (isDone) continue;
        waiting_[eventId] << photo;
        co_return;
    }
    waiting_.remove(eventId);
    setProblem(eventId, {});
}

// Waits as long as the disk takes, or a late copy could replace a newer one.
QCoro::Task<bool> NegativeFolders::copy(QString eventId, QString photo) {
    const PhotoRoot folder = folders_.placeOf(folderOf(eventId));
    if (folder.path.isEmpty()) co_return true;
    QTimer patience;
    patience.setSingleShot(true);
    connect(&patience, &QTimer::timeout, this, [this, eventId] { setProblem(eventId, "磁盘没有响应"); });
    patience.start(3 * folders_.diskPatience());
    try {
        const auto keepNow = [folder, photo] {
            if (isOnWrongDisk(folder, photo)) return QString();
            keep(photo, folder);
            return mountPointOf(folder.path);
        };
        auto keeping = async::inOwnThread(keepNow);
        const QString disk = co_await keeping;
        auto noting = disk.isEmpty() ? events_.moveNegatives(eventId, folder.path, negativesBeside(photo))
                                     : folders_.notePlace(folder.path, disk);
        co_await noting;
        co_return true;
    } catch (const std::exception &error) {
        setProblem(eventId, Problem::of(error).text());
    }
    co_return false;
}

void NegativeFolders::setProblem(const QString &eventId, const QString &problem) {
    const Event *const event = events_.find(eventId);
    if (problem.isEmpty() || !event)
        problems_.remove(eventId);
    else if (!problems_.contains(eventId)) // the first one: each photo may have its own
        problems_[eventId] = "活动「" + event->name + "」的底片未能存入其文件夹：" + problem;
    folders_.setProblem(EventFolders::Negatives, QStringList(problems_.values()).join("；"));
}
