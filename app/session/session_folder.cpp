/*
 * Saves each delivered photo and its retouched version in the background and follows them with a
 * capture task. A guest's Place is a shared handle on a folder that may still be on its way:
 * save() waits for it through groupAt(), registers the shot, then writes through savePhoto(). A
 * delivery that throws goes to hold(), and pause_ brings it back through tryHeld(). guest_ decides
 * whether a folder that is made late is still announced.
 */
#include "session/session_folder.h"

#include <QDebug>

namespace {

constexpr int mostHeld = 30; // about 1 GB

// A retaken shot is "…_r2", "…_r3" and so on: the rejected one keeps its own task.
QString freeShotId(const QList<CaptureTask> &tasks, const QString &base) {
    // Takes the number after the highest one in use. With the base "b_shot02": no task gives the
    // base itself, the base alone counts as 1 and gives "b_shot02_r2", and with "_r2" there too it
    // gives "_r3".
    int highest = 0;
    for (const CaptureTask &task : tasks) {
        if (task.shotId == base) highest = std::max(highest, 1);
        if (task.shotId.startsWith(base + "_r")) highest = std::max(highest, task.shotId.mid(base.size() + 2).toInt());
    }
    return highest == 0 ? base : base + "_r" + QString::number(highest + 1);
}

} // namespace

SessionFolder::SessionFolder(EventOfToday &today, PhotoArchive &archive, CaptureTaskStore &tasks,
                             std::chrono::milliseconds pause)
    : today_(today), archive_(archive), tasks_(tasks) {
    pause_.setSingleShot(true);
    pause_.setInterval(pause);
    connect(&pause_, &QTimer::timeout, this, [this] { async::detach(this, saveHeld(), [](const Problem &) {}); });
}

QCoro::Task<> SessionFolder::start() {
    // The number goes up first, so that a startNow() still running for an older guest finds it
    // changed and stays silent.
    starting_ = placeOf(++guest_);
    auto group = this->group();
    co_await group;
}

void SessionFolder::goBack(const Place &earlier) {
    ++guest_; // the place between may still be on its way
    starting_ = earlier;
    async::detach(this, tell(earlier, guest_), [](const Problem &) {}); // the next photo tries it again
}

// Once it is made, by a disk that sleeps.
QCoro::Task<> SessionFolder::tell(Place place, int guest) {
    const QFuture<PhotoGroup> starting = place->future();
    const PhotoGroup group = co_await starting;
    if (guest == guest_) emit groupStarted(nowAt(group));
}

QCoro::Task<PhotoGroup> SessionFolder::groupAt(Place place) {
    if (!place) throw Problem("没有进行中的拍摄");
    const QFuture<PhotoGroup> earlier = place->future();
    // Finished without a result means that it threw. The new attempt replaces the content of the
    // shared Place, so whoever holds that Place gets it too. Only the booth's present place passes
    // a number that lets startNow() announce it.
    const bool hasFailed = earlier.isFinished() && earlier.resultCount() == 0;
    if (hasFailed) // a full disk may have room again
        *place = async::Shared<PhotoGroup>(startNow(place == starting_ ? guest_ : noGuest));
    const QFuture<PhotoGroup> starting = place->future();
    const PhotoGroup group = co_await starting;
    co_return nowAt(group);
}

PhotoGroup SessionFolder::nowAt(const PhotoGroup &group) const {
    // A group of another batch comes back as it was.
    return moved_ && moved_->batch == group.batch ? *moved_ : group;
}

QCoro::Task<PhotoGroup> SessionFolder::startNow(int guest) {
    const EventManifest manifest = co_await today_.findForGuests();
    const PhotoGroup group = co_await archive_.startGroup(manifest);
    qInfo().noquote() << "[SessionFolder] 📁 活动目录:" << group.folder;
    if (guest == guest_) emit groupStarted(group);
    co_return group;
}

QCoro::Task<QString> SessionFolder::registerShot(PhotoGroup group, int number, QString cameraKey) {
    // The photo is saved also without a task: the error ends here, and the empty id makes save()
    // register again if the delivery is retried.
    try {
        co_await tasks_.ensureLoaded();
        const QString base = QStringLiteral("%1_shot%2").arg(group.batch).arg(number, 2, 10, QChar('0'));
        const QString shotId = freeShotId(tasks_.tasksOfEvent(group.event.eventId), base);
        const CaptureTask task = co_await tasks_.registerTask(cameraKey, group.event.eventId, shotId);
        co_await tasks_.advanceTask(task.taskId, CaptureTaskStatus::Captured);
        co_return task.taskId;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CaptureTask] ⚠️ 登记/拍摄标记失败:" << error.what();
    }
    co_return QString();
}

void SessionFolder::deliver(const Delivery &delivery) {
    async::detach(this, save(delivery), [this, delivery](const Problem &problem) { hold(delivery, problem.logged()); });
}

QCoro::Task<> SessionFolder::save(Delivery delivery) {
    const Writing writing = startWriting();
    const auto &[place, shot, number, cameraKey] = delivery;
    auto finding = groupAt(place);
    const PhotoGroup group = co_await finding;
    // The shot remembers what is done, so a held delivery goes on where it failed: with a task and
    // a saved original, only the retouched photo is left.
    if (shot->taskId.isEmpty()) {
        auto registering = registerShot(group, number, cameraKey);
        shot->taskId = co_await registering;
    }
    if (!shot->isSaved) {
        NewPhoto original{.content = shot->photo, .kind = PhotoKind::Original, .index = number};
        if (shot->isReplaced) original.ifPresent = NewPhoto::Keep; // it comes late: the newer one may lie there
        auto saving = savePhoto(group, original, shot->taskId, CaptureTaskStatus::DownloadVerified);
        co_await saving;
        shot->isSaved = true;
    }
    if (!shot->retouch.isValid()) co_return;
    const QFuture<QByteArray> retouch = shot->retouch;
    const QByteArray retouched = co_await retouch;
    // Asked after the wait, which may be long: the number may belong to a newer photo by now.
    if (shot->isReplaced) co_return;
    const NewPhoto beauty{.content = retouched, .kind = PhotoKind::Beauty, .index = number};
    auto saving = savePhoto(group, beauty, shot->taskId, CaptureTaskStatus::BeautyProcessed);
    co_await saving;
}

QCoro::Task<> SessionFolder::savePhoto(PhotoGroup group, NewPhoto photo, QString taskId, CaptureTaskStatus status) {
    // The group was found before the waits in save(), and another photo may have moved the batch
    // since.
    group = nowAt(group);
    const SavedPhoto saved = co_await archive_.save(group, photo);
    if (saved.group.folder != group.folder) moved_ = saved.group;
    const CaptureTaskStep step{.filePath = saved.path, .fileLength = photo.content.size()};
    co_await tasks_.advanceTask(taskId, status, step);
}

void SessionFolder::hold(const Delivery &delivery, const QString &reason) {
    held_ << delivery;
    pause_.start();
    const bool areTooMany = held_.size() > mostHeld;
    // With 30 held, one more makes 31: the oldest goes, 30 are reported, and photoLost() is sent
    // instead of photoHeld().
    if (areTooMany) held_.removeFirst();
    emit heldChanged(int(held_.size()));
    if (!areTooMany) return emit photoHeld(reason);
    qCritical("[SessionFolder] ❌ 未保存的照片过多，放弃最早的一张");
    emit photoLost();
}

QCoro::Task<> SessionFolder::saveHeld() {
    return trying_.run([this] { return tryHeld(); });
}

// Each of them, since the next one's folder may lie on another disk.
QCoro::Task<> SessionFolder::tryHeld() {
    // A copy, since hold() may add to held_ or shorten it during the waits.
    const QList<Delivery> waiting = held_;
    for (const Delivery &delivery : waiting) {
        try {
            auto saving = save(delivery);
            co_await saving;
        } catch (const std::exception &) {
            continue;
        }
        // Found by its shot, because positions in the list may have shifted meanwhile.
        held_.removeIf([&](const Delivery &held) { return held.shot == delivery.shot; });
    }
    if (!held_.isEmpty()) pause_.start();
    emit heldChanged(int(held_.size()));
}
