/*
 * Keeps the tasks in memory and their changes in a ledger on the disk. The coroutines that change
 * tasks first await ensureLoaded, then alter `tasks_` and hand the task's id to persist, which
 * collects ids in `unsaved_` and writes in a worker. If that fails, the ids go back and the whole
 * list goes to a recovery file, which the next load merges in. Pointers into `tasks_` hold only
 * until the next co_await, as other calls may change the list meanwhile.
 */
#include "photos/capture_task_store.h"

#include "base/json.h"
#include "base/worker.h"

#include <QDir>

namespace {

// Applied when a task is registered, not when tasks are loaded.
constexpr int mostTasks = 500;

using Tasks = QList<CaptureTask>;
using Status = CaptureTaskStatus;

void log(const QString &line) { qInfo().noquote() << "[CaptureTaskStore]" << line; }

void put(Tasks &tasks, const CaptureTask &task) {
    for (CaptureTask &present : tasks)
        if (present.taskId == task.taskId) {
            present = task;
            return;
        }
    tasks << task;
}

// Adds what isn't there yet; false if some of it can't be read.
bool addTasks(Tasks &tasks, const QByteArray &content) {
    const auto object = json::parseObject(content);
    if (!object || !object->value("records").isArray()) return false;
    bool isWhole = true;
    QSet<QString> known;
    // What is there already wins over what is read, so the order of calls decides between two
    // versions. A repeated id makes the content count as not whole.
    for (const CaptureTask &task : std::as_const(tasks))
        known << task.taskId;
    for (const QJsonValue &record : json::array(*object, u"records")) {
        const auto task = captureTaskFromJson(record.toObject());
        if (!task || known.contains(task->taskId)) {
            isWhole = false;
            continue;
        }
        known << task->taskId;
        tasks << *task;
    }
    return isWhole;
}

QByteArray toFile(const Tasks &tasks) {
    QJsonArray records;
    for (const CaptureTask &task : tasks)
        records << toJson(task);
    return json::compact(QJsonObject{{"version", 2}, {"records", records}});
}

// Records are whole tasks that replace those with the same id, so applying a change twice gives
// the same list as once.
void apply(Tasks &tasks, const QJsonObject &change) {
    for (const QJsonValue &record : json::array(change, u"records"))
        if (const auto task = captureTaskFromJson(record.toObject())) put(tasks, *task);
    const QStringList removed = json::texts(change, u"removed");
    tasks.removeIf([&](const CaptureTask &task) { return removed.contains(task.taskId); });
}

} // namespace

// `read` refuses content with even one bad record, while `rebuild` keeps whatever can be read. It
// takes the file set aside first, so its tasks stand over those in the backup.
CaptureTaskStore::CaptureTaskStore(const QString &dataFolder)
    : path_(dataFolder + "/capture_tasks.json"),
      ledger_(path_, {.read = [](const QByteArray &content) -> std::optional<Tasks> {
                          Tasks tasks;
                          return addTasks(tasks, content) ? std::optional(tasks) : std::nullopt;
                      },
                      .write = toFile,
                      .apply = apply,
                      .rebuild =
                          [path = path_](const QString &aside) {
                              Tasks tasks;
                              if (!aside.isEmpty()) addTasks(tasks, readFile(aside));
                              addTasks(tasks, readFile(path + ".bak"));
                              return tasks;
                          }}) {}

CaptureTaskStore::~CaptureTaskStore() {
    if (!loading_) return;
    try {
        ledger_.fold();
    } catch (const std::exception &) { // the changes are safe in the log
    }
}

QCoro::Task<> CaptureTaskStore::ensureLoaded() {
    // Calls that come during the loading wait for the same run. load() must not await this itself,
    // or it would wait for its own end.
    if (!loading_) loading_.emplace(load());
    const QFuture<void> loading = loading_->future();
    co_await loading;
}

QCoro::Task<> CaptureTaskStore::load() {
    const QString recovery = path_ + ".recovery";
    const auto reading = [this, recovery] {
        Tasks recovered;
        addTasks(recovered, readFile(recovery));
        return recovered;
    };
    try {
        QDir().mkpath(QFileInfo(path_).path());
        auto tasks = async::inWorker([this] { return ledger_.read(); });
        tasks_ = co_await tasks;
    } catch (const std::exception &error) {
        log(QStringLiteral("拍摄记录读取异常，已暂停覆盖，新增记录暂存恢复文件: ") + error.what());
    }
    auto kept = async::inWorker(reading); // what an earlier run could only save there
    const Tasks recovered = co_await kept;
    for (const CaptureTask &task : recovered) {
        const CaptureTask *present = find(task.taskId);
        // An equal time means that the ledger has this version already. Only newer or unknown
        // tasks are taken over and saved at once, and the save removes the recovery file.
        if (present && present->updatedAt >= task.updatedAt) continue;
        put(tasks_, task);
        unsaved_ << task.taskId;
    }
    if (!unsaved_.isEmpty()) co_await persistNow();
}

// Saves the changes since the last save; those made meanwhile go with the next one.
QCoro::Task<> CaptureTaskStore::persist(const QString &changedTask) {
    // This is no coroutine itself, so the reference is used up before it returns.
    unsaved_ << changedTask;
    return saves_.run([this] { return persistNow(); });
}

QCoro::Task<> CaptureTaskStore::persistNow() {
    // Emptied before the first co_await, so that ids changed during the save gather for the next
    // one. Nothing is left here if an earlier save took them along.
    const QSet<QString> saving = std::exchange(unsaved_, {});
    if (saving.isEmpty()) co_return;
    QJsonArray records, removed;
    // An id that is no longer in the list was evicted and is written as removed.
    for (const QString &taskId : saving)
        if (const CaptureTask *task = find(taskId))
            records << toJson(*task);
        else
            removed << taskId;
    const QJsonObject change{{"records", records}, {"removed", removed}};
    // The worker gets its own copy of the list, which stays as it was while this thread goes on
    // changing `tasks_`.
    const auto save = [this, change, tasks = tasks_]() -> QString {
        const QString recovery = path_ + ".recovery";
        try {
            // The recovery file goes only after the change is in the ledger. If folding fails
            // after that, the same change is saved again later, which apply() allows.
            ledger_.change([&](const Tasks &) { return change; });
            if (ledger_.isLong()) ledger_.fold();
            QFile::remove(recovery);
            return {};
        } catch (const std::exception &error) {
            try {
                replaceFile(recovery, toFile(tasks));
            } catch (const std::exception &) { // the next save tries again
            }
            return QString::fromUtf8(error.what());
        }
    };
    auto saved = async::inWorker(save);
    const QString problem = co_await saved;
    if (problem.isEmpty()) co_return;
    // Nothing is tried again from here; the ids wait for the next change to any task.
    unsaved_ += saving;
    log("⚠️ 持久化失败: " + problem);
}

const CaptureTask *CaptureTaskStore::find(const QString &taskId) const {
    for (const CaptureTask &task : tasks_)
        if (task.taskId == taskId) return &task;
    return nullptr;
}

CaptureTask *CaptureTaskStore::findToChange(const QString &taskId) {
    for (CaptureTask &task : tasks_) // leaves the list that is being saved as it is
        if (task.taskId == taskId) return &task;
    return nullptr;
}

QCoro::Task<CaptureTask> CaptureTaskStore::registerTask(std::optional<QString> deviceKey, QString eventId,
                                                        QString shotId) {
    co_await ensureLoaded();
    const QString taskId = eventId + ":" + shotId;
    // Registering a shot twice gives the first task unchanged, even with another device key.
    if (const CaptureTask *present = find(taskId)) {
        log("↩️ 任务已存在，幂等返回: " + taskId);
        co_return *present;
    }
    CaptureTask task;
    task.taskId = taskId;
    task.eventId = eventId;
    task.shotId = shotId;
    task.deviceKey = deviceKey;
    task.createdAt = task.updatedAt = nowInMicroseconds();
    // Registration leaves no step in the history; laneStatus finds this first status through
    // `status`.
    task.states[Status::CaptureRequested].enteredAt = task.createdAt;
    tasks_ << task;
    evictOldest();
    co_await persist(taskId);
    log("➕ 登记: " + taskId);
    co_return task;
}

void CaptureTaskStore::evictOldest() {
    while (tasks_.size() > mostTasks) {
        const auto oldest = std::min_element(tasks_.cbegin(), tasks_.cend(),
                                             [](const auto &a, const auto &b) { return a.createdAt < b.createdAt; });
        log("🗑️ 淘汰最旧任务记录: " + oldest->taskId);
        // Noted before erase makes `oldest` invalid; the save that follows the registration writes
        // the removal.
        unsaved_ << oldest->taskId;
        tasks_.erase(oldest);
    }
}

QCoro::Task<bool> CaptureTaskStore::transitionTask(QString taskId, CaptureTaskStatus target, Step step) {
    co_await ensureLoaded();
    CaptureTask *const task = findToChange(taskId);
    if (!task) {
        log("❌ 迁移失败，任务不存在: " + taskId);
        co_return false;
    }
    const auto current = task->laneStatus(laneOf(target));
    // Repeating a print or upload status succeeds without a trace. In the main lane it goes on to
    // mayEnter, which refuses it.
    if (current == target && laneOf(target) != CaptureTaskLane::Main) co_return true;
    // The step starts from the lane's own status, not from `status`: an upload begun after
    // PrintSubmitted is recorded as Composed→UploadPending.
    const Status from = current.value_or(task->mainStatus());
    const QString way = captureTaskStatusText(from) + "→" + captureTaskStatusText(target);
    if (!task->mayEnter(target)) {
        log("❌ 非法迁移被拒: " + taskId + " " + way + "（状态保持不变）");
        co_return false;
    }

    const Microseconds now = nowInMicroseconds();
    // Entering a status again keeps its old state: `retries` counts on, and a path or error stays
    // unless the step brings a new one.
    CaptureTask::State &state = task->states[target];
    state.enteredAt = now;
    if (step.filePath) state.filePath = step.filePath;
    if (step.fileLength) state.fileLength = *step.fileLength;
    if (step.error) state.lastError = step.error;
    if (step.isRetry) ++state.retries;
    const qint64 retries = state.retries;
    task->status = target;
    task->updatedAt = now;
    task->history << CaptureTask::Transition{from, target, now, step.error};

    co_await persist(taskId); // `task` may be gone after it
    log("➡️ " + taskId + " " + way + (step.isRetry ? QStringLiteral("(重试#%1)").arg(retries) : QString()));
    // True speaks of the change in memory; a failed save is only logged by persistNow.
    co_return true;
}

QCoro::Task<bool> CaptureTaskStore::advanceTask(QString taskId, CaptureTaskStatus target, Step step) {
    if (laneOf(target) != CaptureTaskLane::Main) {
        log("❌ advance 目标不在主链: " + captureTaskStatusText(target));
        co_return false;
    }
    co_await ensureLoaded();
    const CaptureTask *const task = find(taskId);
    if (!task) {
        log("❌ advance 失败，任务不存在: " + taskId);
        co_return false;
    }
    const Status reached = task->mainStatus();
    // For a task that is already there or further, the answer is true only while its last entered
    // status is in the main lane.
    if (reached >= target) co_return laneOf(task->status) == CaptureTaskLane::Main;
    // From Captured to Composed this enters DownloadVerified, BeautyProcessed and Composed, and
    // only Composed gets the caller's details. Should one be refused, those before it remain.
    for (int next = int(reached) + 1; next <= int(target); ++next) {
        const Step details = next == int(target) ? step : Step();
        const bool isDone = co_await transitionTask(taskId, Status(next), details);
        if (!isDone) co_return false;
    }
    co_return true;
}

QCoro::Task<> CaptureTaskStore::transitionTasks(QStringList taskIds, CaptureTaskStatus target,
                                                std::optional<QString> error) {
    // One after the other; a task that is missing or refused doesn't stop the rest.
    for (const QString &taskId : taskIds) {
        const Step step{.error = error};
        co_await transitionTask(taskId, target, step);
    }
}

QCoro::Task<> CaptureTaskStore::completeChainTasks(QStringList taskIds, Step step) {
    for (const QString &taskId : taskIds)
        co_await advanceTask(taskId, Status::Composed, step);
}

QCoro::Task<> CaptureTaskStore::recordUploadCounts(QStringList taskIds, qint64 successCount, qint64 totalCount) {
    co_await ensureLoaded();
    for (const QString &taskId : taskIds) {
        // Looked up anew in each round, since the list may have changed during the last save.
        CaptureTask *const task = findToChange(taskId);
        if (!task || !task->states.contains(Status::UploadPartial)) {
            log("⚠️ 元数据更新跳过，状态未到达: " + taskId + "/" +
                captureTaskStatusText(Status::UploadPartial));
            continue;
        }
        CaptureTask::State &state = task->states[Status::UploadPartial];
        state.successCount = successCount;
        state.totalCount = totalCount;
        task->updatedAt = nowInMicroseconds();
        co_await persist(taskId);
    }
}

QList<CaptureTask> CaptureTaskStore::tasksOfEvent(const QString &eventId) const {
    QList<CaptureTask> tasks;
    // Sees only what is in memory: before ensureLoaded has finished, tasks from the disk are
    // missing here.
    for (const CaptureTask &task : tasks_)
        if (task.eventId == eventId) tasks << task;
    return tasks;
}

bool CaptureTaskStore::isProcessedForUpload(const QString &taskId) const {
    const CaptureTask *const task = find(taskId);
    // mainStatus gives only main statuses, so this means BeautyProcessed or Composed, however far
    // print and upload are.
    return task && task->mainStatus() >= Status::BeautyProcessed;
}
