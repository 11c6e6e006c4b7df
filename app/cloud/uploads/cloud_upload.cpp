/*
 * Keeps a queue of photos to upload, stores it on disk and sends a few at a time to the cloud. A
 * photo enters through enqueueUpload(), wake() picks it, upload() sends it, and conclude() decides
 * after a failure whether it waits, pauses or fails; leave() then frees its place and wakes the
 * queue again. Nothing is accepted or sent before restoreNow() has read the stored queue, and no
 * new upload starts while a disk problem blocks it. Whoever pauses or leaves out a task changes
 * its status first, and upload() respects that status when the sending ends.
 */
#include "cloud/uploads/cloud_upload.h"

#include "cloud/core/album_links.h"
#include "photos/place_in_event.h"

using namespace std::chrono_literals;

namespace {

using Status = UploadStatus;

constexpr size_t mostAtOnce = 3; // two on their way, and one that gets ready
// Counts the first try too: two retries follow it, then the task fails.
constexpr int mostTries = 3;

void log(const QString &line) { qInfo().noquote() << "[CloudUpload]" << line; }

// Starts a task over with a full set of tries. Its turn is kept, so one that was put last stays
// last.
void waitAgain(UploadTask &task) {
    task.status = Status::Pending;
    task.progress = task.retries = 0;
    task.error = task.pauseReason = QString();
    task.isGone = false;
}

void settle(UploadTask &task) {
    task.status = Status::Success;
    task.progress = 1;
    task.turn = UploadTurn::Usual;
    task.error = task.pauseReason = QString();
}

// Success together with isGone means that nothing is left to do, though the photo was not uploaded
// by this. The status keeps the task from being picked, and isGone keeps it out of the summary.
void leaveOut(UploadTask &task) {
    task.status = Status::Success;
    task.error = task.pauseReason = QString();
    task.isGone = true;
}

// Returns an edit for change() and its relatives. The strings are captured by value because the
// edit may run after the caller's own are gone.
std::function<void(UploadTask &)> pausedFor(const QString &reason, const QString &error) {
    return [reason, error](UploadTask &task) {
        task.status = Status::Paused;
        task.pauseReason = reason;
        task.error = error;
    };
}

} // namespace

CloudUpload::CloudUpload(ObjectStorage &storage, VendorApi &api, const AppConfig &config, EventService &events,
                         EventOwners &owners, const QString &dataFolder)
    : api_(api), config_(config), events_(events), owners_(owners), sender_(storage, api, config, events, owners),
      store_(dataFolder) {
    // Gathers changes: however many come within 100 ms, listeners hear changed() once.
    news_.setSingleShot(true);
    news_.setInterval(100ms);
    connect(&news_, &QTimer::timeout, this, &CloudUpload::changed);
    rest_.setSingleShot(true);
    rest_.setInterval(5s);
    connect(&rest_, &QTimer::timeout, this, &CloudUpload::wake);
    connect(&config, &AppConfig::changed, this, [this] {
        // Must come before wake(), which could otherwise start a photo whose kind has just been
        // deselected.
        leaveOutUnchosen();
        wake();
    });
    followEvents();
}

void CloudUpload::followEvents() {
    connect(&events_, &EventService::changed, this, [this] {
        // Events change often enough to matter here only if something is paused; otherwise the
        // walk through the tasks is spared.
        if (count(Status::Paused) == 0) return;
        const auto isThere = [this](const UploadTask &task) {
            return task.pauseReason == pause_reason::eventMissing && events_.find(task.eventId);
        };
        changeAllAndSave(isThere, waitAgain);
        wake();
    });
    connect(&events_, &EventService::eventDeleted, this, [this](const QString &eventId) {
        const auto isOfEvent = [&eventId](const UploadTask &task) {
            return task.eventId == eventId && task.status != Status::Success;
        };
        changeAllAndSave(isOfEvent, pausedFor(pause_reason::eventDeleted, eventDeletedError));
        // Works because the tasks were paused just above. Stopping only asks: upload() ends by
        // itself, finds the status changed and leaves without counting a failure.
        for (auto &[key, stop] : active_)
            if (uploads_.find(key)->status == Status::Paused) stop.request_stop();
    });
    connect(&events_, &EventService::eventReturned, this, [this](const QString &eventId) {
        const auto isOfEvent = [&eventId](const UploadTask &task) {
            return task.eventId == eventId && task.pauseReason == pause_reason::eventDeleted;
        };
        changeAllAndSave(isOfEvent, waitAgain);
        wake();
    });
}

// ---- the queue and its file

QCoro::Task<> CloudUpload::restore() { return restore(false); }

QCoro::Task<> CloudUpload::restore(bool startsAnew) {
    return restoring_.run([this, startsAnew] { return restoreNow(startsAnew); });
}

QCoro::Task<> CloudUpload::restoreNow(bool startsAnew) {
    QString problem;
    UploadList uploads;
    try {
        // The events come first, because the check for deleted events below relies on them.
        co_await events_.load();
        uploads = co_await store_.load(startsAnew);
    } catch (const std::exception &error) {
        problem = QString::fromUtf8(error.what());
    }
    if (!problem.isEmpty()) {
        log("恢复队列失败: " + problem);
        // isRestored_ stays false, so no photo is accepted or sent until retryQueueStorage() has
        // loaded the queue anew.
        block("upload_queue_unreadable");
        co_return;
    }
    uploads_ = std::move(uploads);
    isRestored_ = true;
    // Catches events that are deleted by now although their tasks were stored unpaused. It runs
    // before the reset of Uploading below, so that such a task stays paused.
    const auto isStopped = [this](const UploadTask &task) {
        return task.status != Status::Success && task.pauseReason != pause_reason::eventDeleted &&
               events_.isDeleted(task.eventId);
    };
    changeAllAndSave(isStopped, pausedFor(pause_reason::eventDeleted, eventDeletedError));
    // The status is read back from the stored error text. A task refused with 401 or 403 becomes a
    // pause for permission, which in turn blocks its group in isBlocked().
    const auto isRefused = [](const UploadTask &task) {
        const int status = statusInError(task.error);
        return task.status != Status::Success && task.status != Status::Paused && (status == 401 || status == 403);
    };
    changeAllAndSave(isRefused, [](UploadTask &task) { pausedFor(pause_reason::permission, task.error)(task); });
    // Nobody is sending these any more after a restart; left as Uploading they would never be
    // picked again.
    changeAllAndSave([](const UploadTask &task) { return task.status == Status::Uploading; }, waitAgain);
    leaveOutUnchosen();
    log(QStringLiteral("恢复队列: %1 个任务").arg(tasks().size()));
    block(QString());
    emit restored();
    wake();
}

// Once the queue is restored, the keys that failed to be written are still in unsaved_, so saving
// again is enough.
QCoro::Task<> CloudUpload::retryQueueStorage() { return isRestored_ ? save() : restore(true); }

void CloudUpload::block(const QString &message) {
    // save() calls this after each write; an unchanged message ends here, so successful writes in
    // a row cause no news.
    if (std::exchange(blockingMessage_, message) == message) return;
    news_.start();
    wake(); // what has waited for the disk
}

// Puts an edited copy in place of the task, so a reference taken earlier still shows the old state
// and must be looked up again. The key has to be in the list. This alone writes nothing to disk.
void CloudUpload::change(const QString &key, const Edit &edit) {
    auto task = std::make_shared<UploadTask>(*uploads_.find(key));
    edit(*task);
    uploads_.put(std::move(task));
    // A running timer isn't restarted, or steady progress reports would put changed() off for as
    // long as they come.
    if (!news_.isActive()) news_.start();
}

void CloudUpload::changeAndSave(const QString &key, const Edit &edit) {
    change(key, edit);
    unsaved_ << key;
    async::detach(this, save(), [](const Problem &) {});
}

void CloudUpload::changeAllAndSave(const Choose &choose, const Edit &edit) {
    // Chooses first and edits afterwards, since an edit puts a new task into the very list that is
    // walked.
    QStringList chosen;
    for (const UploadTaskRef &task : tasks())
        if (choose(*task)) chosen << task->key;
    for (const QString &key : std::as_const(chosen))
        changeAndSave(key, edit);
}

// What changes meanwhile goes with the next line.
QCoro::Task<> CloudUpload::save() {
    // Only one writer runs at a time. If B changes while A is being written, the second call
    // returns here, and the first finds B in unsaved_ on its next round.
    if (std::exchange(isSaving_, true)) co_return;
    const auto end = qScopeGuard([this] { isSaving_ = false; });
    while (!unsaved_.isEmpty()) {
        const QSet<QString> saving = std::exchange(unsaved_, {});
        QList<UploadTaskRef> changed;
        for (const QString &key : saving)
            changed << uploads_.find(key);
        QString problem;
        auto writing = store_.write(changed);
        try {
            co_await writing;
        } catch (const std::exception &error) {
            problem = QString::fromUtf8(error.what());
        }
        block(problem.isEmpty() ? "" : "upload_queue_unsaved");
        if (problem.isEmpty()) continue;
        log("持久化队列失败: " + problem);
        // Joins the keys with those changed during the write. They go out with the next save,
        // whoever causes it.
        unsaved_ += saving;
        co_return;
    }
}

void CloudUpload::add(const SavedPhoto &photo) {
    enqueueUpload({.batch = photo.group.batch,
                   .kind = photoKindKey(photo.kind),
                   .path = photo.path,
                   .eventId = photo.group.event.eventId,
                   .turn = UploadTurn::First});
}

void CloudUpload::enqueueUpload(const Photo &photo) {
    const bool isWanted = config_.settings().vendorCloudEnabled && isChosen(photo.kind);
    // Photos that come before the queue is restored are dropped here, not remembered.
    if (!isRestored_ || !isWanted || events_.isDeleted(photo.eventId)) return;
    const QString key = uploadKey(photo.batch, photo.kind, photo.path);
    const UploadTaskRef known = uploads_.find(key);
    if (!known) {
        UploadTask task{photo.batch, photo.kind, photo.path, key, photo.eventId, storeFor(photo.eventId)};
        // A new photo of a refused group starts out paused; otherwise it would be sent only to be
        // refused as well.
        if (isBlocked(photo.batch))
            pausedFor(pause_reason::permission,
                      refused_.value(photo.batch, "该拍摄组云端归属不匹配，请检查原账号"))(task);
        uploads_.put(std::make_shared<UploadTask>(std::move(task)));
    }
    // The file was written again while it is being sent, so upload() must send it once more
    // instead of settling it.
    if (active_.contains(key)) rewritten_ << key;
    changeAndSave(key, [&](UploadTask &task) {
        task.path = photo.path; // a disk that failed has sent it to another folder
        if (task.turn != UploadTurn::Last) task.turn = photo.turn;
        // A rewritten file doesn't lift a pause or a refusal; these wait for a retry or for their
        // event.
        const bool isStuck = task.status == Status::Paused || isRefusal(statusInError(task.error));
        if (photo.isInStorage) {
            settle(task);
        } else if (task.isSettled() && !isStuck) {
            waitAgain(task);
        }
    });
    if (photo.isInStorage) return;
    emit queued(photo.batch);
    wake();
}

void CloudUpload::remove(const BatchId &batch, const QString &path) {
    for (const UploadTaskRef &task : tasksOf(batch)) {
        // Compares the place within the event rather than the whole path, so the same photo is
        // found under another folder too.
        if (task->status == Status::Success || placeInEvent(task->path) != placeInEvent(path)) continue;
        changeAndSave(task->key, leaveOut);
        if (const auto active = active_.find(task->key); active != active_.end()) active->second.request_stop();
        emit leftOut(batch);
    }
}

bool CloudUpload::isChosen(const QString &kind) const {
    // AI-composed photos have no choice of their own; they follow the one for composed photos.
    const bool isPainted = kind == photoKindKey(PhotoKind::AiComposed);
    return config_.settings().vendorUploadKinds.contains(isPainted ? photoKindKey(PhotoKind::Composed) : kind);
}

// UploadBackfill finds them once more if their kind is chosen again.
void CloudUpload::leaveOutUnchosen() {
    QSet<BatchId> groups;
    // Also notes the groups on the way, as a set, so each hears leftOut() once however many of its
    // photos go.
    const auto isUnchosen = [&](const UploadTask &task) {
        if (task.status == Status::Success || isChosen(task.kind)) return false;
        groups << task.batch;
        return true;
    };
    changeAllAndSave(isUnchosen, leaveOut);
    for (auto &[key, stop] : active_)
        if (uploads_.find(key)->isGone) stop.request_stop();
    for (const BatchId &batch : std::as_const(groups))
        emit leftOut(batch);
}

void CloudUpload::retryFailedUploads() {
    // Without this, isBlocked() would still pause each new photo of these groups.
    refused_.clear();
    // A deleted event is missing on purpose: only its return, in followEvents(), releases those
    // tasks.
    const QSet<QString> mendable{pause_reason::permission, pause_reason::accountChanged, pause_reason::eventMissing};
    const QString store = api_.storeId();
    const auto choose = [&](const UploadTask &task) {
        // Tasks bound to another store stay untouched; those not yet bound to one count as ours.
        const bool isOurs = task.storeId.isEmpty() || task.storeId == store;
        return isOurs && (task.status == Status::Failed ||
                          (task.status == Status::Paused && mendable.contains(task.pauseReason)));
    };
    retry(choose);
    emit retried();
}

// After a long time without net the gate would wait for minutes.
void CloudUpload::retry(const Choose &choose) {
    changeAllAndSave(choose, waitAgain);
    api_.gate.retryNow(api_.base());
    // wake() does nothing while this timer runs, so it has to stop first.
    rest_.stop();
    wake();
}

// One task is enough to block the whole group: one that belongs to another store, or one paused
// for permission or a changed account. While our own store is unknown, the stores aren't compared.
bool CloudUpload::isBlocked(const BatchId &batch) const {
    if (refused_.contains(batch)) return true;
    const QString store = api_.storeId();
    for (const UploadTaskRef &task : tasksOf(batch)) {
        const bool isOthers = !store.isEmpty() && !task->storeId.isEmpty() && task->storeId != store;
        const bool isRefused = task->status == Status::Paused && (task->pauseReason == pause_reason::permission ||
                                                                  task->pauseReason == pause_reason::accountChanged);
        if (isOthers || isRefused) return true;
    }
    return false;
}

// Remembers the reason for photos still to come and pauses the group's unfinished ones. Those
// already uploaded stay as they are.
void CloudUpload::refuse(const BatchId &batch, const QString &reason) {
    refused_[batch] = reason;
    for (const UploadTaskRef &task : tasksOf(batch))
        if (task->status != Status::Success) changeAndSave(task->key, pausedFor(pause_reason::permission, reason));
}

QJsonObject CloudUpload::uploadStatusSummary(const BatchId &batch, bool isComposing) const {
    QList<UploadTaskRef> prints = tasksOf(batch);
    prints.removeIf(
        [](const UploadTaskRef &task) { return task->kind != photoKindKey(PhotoKind::Composed) || task->isGone; });
    const auto is = [](auto... status) {
        return [=](const UploadTaskRef &task) { return ((task->status == status) || ...); };
    };
    const bool isOn = api_.isCloudReady() && isChosen("composed");
    // The check for an empty list is needed because all_of is true for one. With two prints, one
    // uploaded and one pending, the answer is "uploading"; if the second is paused, it is
    // "failed".
    const bool isReady = isOn && !isComposing && !prints.isEmpty() && std::ranges::all_of(prints, is(Status::Success));
    const char *const status = !isOn                                                             ? "disabled"
                               : isReady                                                         ? "ready"
                               : std::ranges::any_of(prints, is(Status::Failed, Status::Paused)) ? "failed"
                                                                                                 : "uploading";
    const QUrl album = isReady ? AlbumLinks(api_, config_).ofSession(batch) : QUrl();
    return {{"uploadStatus", status}, {"albumUrl", album.isEmpty() ? QJsonValue() : QJsonValue(album.toString())}};
}

// ---- the way up

void CloudUpload::wake() {
    if (rest_.isActive() || !isRestored_ || !blockingMessage_.isEmpty()) return;
    while (active_.size() < mostAtOnce && api_.isCloudReady()) {
        const UploadTaskRef next = uploads_.nextPending([this](const QString &key) { return active_.contains(key); });
        if (!next) return;
        // Creates the stop source before upload() asks for its token, and takes the place that the
        // loop counts.
        active_[next->key];
        async::detach(this, upload(next->key), [](const Problem &) {});
    }
}

// The key is taken by value: the coroutine outlives the call, and a reference would dangle.
QCoro::Task<> CloudUpload::upload(QString key) {
    const QString store = api_.storeId();
    change(key, [this](UploadTask &task) {
        task.status = Status::Uploading;
        // Binds the task to a store on its first try only; later tries keep it.
        if (task.storeId.isEmpty()) task.storeId = storeFor(task.eventId);
    });
    const UploadTask task = *uploads_.find(key);
    const QList<UploadTaskRef> group = tasksOf(task.batch);
    const bool isFirst = std::none_of(group.begin(), group.end(), [&store](const UploadTaskRef &other) {
        return other->isInStorage() && other->storeId == store;
    });
    const auto tell = [this, key](double part) {
        // Stops at 0.99, since only settle() may say 1. A report that comes after the task has
        // left is ignored.
        if (active_.contains(key)) change(key, [part](UploadTask &task) { task.progress = std::min(part, 0.99); });
    };
    std::optional<Problem> problem;
    PhotoSender::Sent sent;
    auto sending = sender_.send(task, isFirst, tell, active_[key].get_token());
    try {
        sent = co_await sending;
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    // remove() stands first so that it runs in either case. Were it skipped, the key would linger
    // and cause a needless second upload later.
    const bool isNewAgain = rewritten_.remove(key) || sent.isNewAgain;
    if (uploads_.find(key)->status != Status::Uploading) co_return leave(key); // somebody has decided meanwhile
    // A problem with an outdated file doesn't count; the new one gets a fresh start below.
    if (!isNewAgain && problem) co_return conclude(key, *problem);
    changeAndSave(key, [&](UploadTask &task) {
        // Resets the tries in both cases. A rewritten file remains Pending here; otherwise
        // settle() completes the task.
        waitAgain(task);
        if (isNewAgain) return;
        settle(task);
        task.fileTime = sent.fileTime;
    });
    if (!isNewAgain) log("✅ " + key);
    leave(key);
}

// Sorts a failure into one of five outcomes: wait without counting a try, pause the group, pause
// this task, fail for good, or try again after a pause.
void CloudUpload::conclude(const QString &key, const Problem &problem) {
    using namespace pause_reason;
    // A snapshot from before the edits below, so retries is still the old count here.
    const UploadTaskRef task = uploads_.find(key);
    const int status = VendorApi::refusalStatus(problem);
    const bool mayWait = problem.code() == VendorGate::away || problem.code() == HttpClient::stopped;
    const bool isFinal = isRefusal(status) || problem.code() == PhotoSender::noFile;
    if (mayWait) { // whatever is next would fare the same
        rest_.start();
        change(key, waitAgain);
    } else if (status == 401 || status == 403) {
        log("已暂停 " + task->batch + ": " + problem.text());
        refuse(task->batch, problem.text());
    } else if (QStringList{permission, accountChanged, eventMissing, eventDeleted}.contains(problem.code())) {
        changeAndSave(key, pausedFor(problem.code(), problem.text()));
    } else if (isFinal || task->retries + 1 >= mostTries) {
        log("❌ " + key + " 失败: " + problem.logged());
        changeAndSave(key, [&problem](UploadTask &task) {
            task.status = Status::Failed;
            task.turn = UploadTurn::Last;
            ++task.retries;
            task.error = problem.text();
        });
    } else {
        // 2 << 0 gives 2 seconds after the first failure and 2 << 1 gives 4 after the second; the
        // third is final.
        const std::chrono::seconds pause(2 << task->retries);
        log(QStringLiteral("⚠️ %1 失败，%2s后重试 (%3)").arg(key).arg(pause.count()).arg(problem.logged()));
        change(key, [&problem](UploadTask &task) {
            ++task.retries;
            task.error = problem.text();
        });
        QTimer::singleShot(pause, this, [this, key] {
            // If the task was paused or left out during the wait, that decision stands.
            if (uploads_.find(key)->status == Status::Uploading)
                change(key, [](UploadTask &task) { task.status = Status::Pending; });
            leave(key);
        });
        // Doesn't leave yet: until the timer fires the task keeps its place in active_, so wake()
        // can't pick it early.
        return;
    }
    leave(key);
}

void CloudUpload::leave(const QString &key) {
    // Goes first, so that the place is free by the time listeners of attempted() or the queued
    // wake() look.
    active_.erase(key);
    emit attempted(uploads_.find(key)->batch);
    QMetaObject::invokeMethod(this, &CloudUpload::wake, Qt::QueuedConnection); // or a thousand failures would nest
}
