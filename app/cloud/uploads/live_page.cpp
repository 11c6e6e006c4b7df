/*
 * Keeps a page and its list of photos in the storage for each group, driven by the signals of
 * CloudUpload. publish() gathers requests on a timer, and write() then brings up the page, if this
 * run hasn't yet, and after it the list. Groups whose last list isn't out are kept in open_, which
 * is saved in the preferences so that a later run can finish them. finishNext() starts one of
 * those, and each write that succeeds calls it again; a failure leaves the next try to pause_.
 */
#include "cloud/uploads/live_page.h"

#include "base/json.h"
#include "cloud/album/album_index.h"
#include "cloud/album/web_page.h"

#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

constexpr auto gathering = 3s; // photos that follow each other make one list
const QString openPages = QStringLiteral("open_live_pages");

void log(const QString &line) { qInfo().noquote() << "[CloudUpload]" << line; }

// A photo that was taken again keeps its place, and phones keep what they have seen there.
QString addressOf(const UploadTask &photo, const ObjectStorage &storage) {
    const QString address = storage.addressOf(photo.key);
    // The time of the file makes a new address when the photo is replaced, so a phone's cached
    // picture isn't shown in its place. It is written in base 36: 1296 becomes "?v=100". A time of
    // 0 adds nothing.
    return photo.fileTime ? address + "?v=" + QString::number(photo.fileTime, 36) : address;
}

// Since then the store's people may have deleted it there.
bool wasSent(const UploadTaskRef &task) { return task->status == UploadStatus::Success && !task->isGone; }

QJsonArray listOf(QList<UploadTaskRef> tasks, const ObjectStorage &storage) {
    tasks.removeIf(
        [](const UploadTaskRef &task) { return !wasSent(task) || !task->isInStorage() || !showsOnPhones(task->path); });
    // Sorts by the rank of the kind, then by file name. A kind that isn't recognised gets INT_MAX
    // and lands at the end.
    const auto order = [](const UploadTaskRef &task) {
        const auto kind = photoKindFromKey(task->kind);
        return std::pair(kind ? photoUploadRank(*kind) : INT_MAX, QFileInfo(task->path).fileName());
    };
    std::sort(tasks.begin(), tasks.end(),
              [&](const UploadTaskRef &a, const UploadTaskRef &b) { return order(a) < order(b); });
    QJsonArray photos;
    for (const UploadTaskRef &task : std::as_const(tasks))
        photos << QJsonObject{{"sub", task->kind},
                              {"file", task->key.mid(task->key.lastIndexOf('/') + 1)},
                              {"url", addressOf(*task, storage)}};
    return photos;
}

} // namespace

LivePage::LivePage(CloudUpload &uploads, ObjectStorage &storage, VendorApi &api, const AppConfig &config,
                   EventService &events, PreferencesStore &preferences)
    : uploads_(uploads), storage_(storage), api_(api), config_(config), events_(events), preferences_(preferences) {
    connect(&uploads, &CloudUpload::queued, this, [this](const BatchId &batch) { remember(batch, true); });
    connect(&uploads, &CloudUpload::attempted, this, [this](const BatchId &batch) {
        // While a session is live each attempt refreshes its list. For other groups nothing is
        // written until the last photo has settled.
        if (!pages_[batch].isLive && !isComplete(batch)) return;
        remember(batch, true); // until its list tells what has changed
        publish(batch, gathering);
    });
    connect(&uploads, &CloudUpload::leftOut, this, &LivePage::finishNext); // thousands may be finished at once
    connect(&uploads, &CloudUpload::restored, this, [this] {
        // Adds to what this run has already noted instead of replacing it. The signal can come
        // more than once, so the same groups may be read again.
        open_ += preferences_.readTextList(openPages).value_or(QStringList());
        open_.removeDuplicates();
        finishNext();
    });
    pause_.setSingleShot(true);
    pause_.setInterval(30s);
    connect(&pause_, &QTimer::timeout, this, &LivePage::finishNext);
}

void LivePage::begin(const PhotoGroup &group) {
    // The guest before gets the last list first, if all of that group's photos have settled.
    end();
    if (!config_.settings().vendorCloudEnabled || !config_.settings().cloudLiveMode) return;
    // Set only in live mode. Otherwise guest_ stays empty after end(), and isComplete() doesn't
    // hold the group back.
    guest_ = group;
    pages_[group.batch].isLive = true;
    publish(group.batch, 0s);
}

void LivePage::end() {
    // guest_ has to be emptied before the question, because isComplete() denies it for the current
    // guest. If photos are still waiting, the attempt that settles the last one publishes instead.
    // Without a guest the batch is empty and equals the emptied guest_, so nothing happens.
    const BatchId batch = std::exchange(guest_, {}).batch;
    if (isComplete(batch)) publish(batch, 0s);
}

bool LivePage::isPublished(const BatchId &batch) const {
    const auto page = pages_.find(batch);
    return page != pages_.end() && page->second.isPublished;
}

// Nothing more will come, so the page can say so. What is paused waits for people, not for the line.
bool LivePage::isComplete(const BatchId &batch) const {
    const QList<UploadTaskRef> tasks = uploads_.tasksOf(batch);
    const auto isSettled = [](const UploadTaskRef &task) { return task->isSettled(); };
    // any_of() is what rules out a group without tasks, for which all_of() alone would be true. It
    // also keeps a group open in which no photo has gone up.
    return batch != guest_.batch && std::any_of(tasks.begin(), tasks.end(), wasSent) &&
           std::all_of(tasks.begin(), tasks.end(), isSettled);
}

// One after the other: while the line is down, only one of them finds that out.
void LivePage::finishNext() {
    // Returns after the first match; write() calls back here when that one is done. publish()
    // merely sets a timer, so open_ doesn't change under the loop.
    for (const BatchId &batch : std::as_const(open_))
        if (isComplete(batch) && mayWrite(batch)) return publish(batch, 0s);
}

void LivePage::publish(const BatchId &batch, std::chrono::milliseconds delay) {
    // Requests while one is due are dropped, since the list is put together when it is written.
    // With a delay of 3 s, calls at 0, 1 and 2 s make one write at 3 s. A call with no delay
    // doesn't hasten one that is already due.
    if (std::exchange(pages_[batch].isDue, true)) return;
    QTimer::singleShot(delay, this, [this, batch] {
        Page &page = pages_[batch];
        // Cleared before the write starts, so that a photo arriving during it can ask for another.
        page.isDue = false;
        async::detach(this, page.writing.run([this, batch] { return write(batch); }), [](const Problem &) {});
    });
}

// Whoever writes first to a group's place owns it: the photos of another store would never get there.
bool LivePage::mayWrite(const BatchId &batch) const {
    const QList<UploadTaskRef> tasks = uploads_.tasksOf(batch);
    // A page can be due before its group has any photo; then the event is that of the guest.
    const QString event = tasks.isEmpty() ? guest_.event.eventId : tasks.first()->eventId;
    return uploads_.isOurs(event) && !uploads_.isBlocked(batch) && !events_.isDeleted(event);
}

QCoro::Task<> LivePage::write(BatchId batch) {
    if (!mayWrite(batch)) co_return;
    if (!api_.isCloudReady()) co_return pause_.start();
    std::optional<Problem> problem;
    try {
        if (!pages_[batch].isWritten) co_await writePage(batch);
        co_await writeList(batch);
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    if (!problem) co_return finishNext();
    log("⚠️ 直播清单刷新失败: " + problem->logged());
    const int status = VendorApi::refusalStatus(*problem);
    // Once refused, the group fails mayWrite(), and finishNext() passes over it. After other
    // failures it stays in line and is tried again when the pause ends.
    if (status == 401 || status == 403) uploads_.refuse(batch, problem->text());
    pause_.start();
}

QCoro::Task<> LivePage::writePage(BatchId batch) {
    static const WebPage page("live.html");
    const QString store = config_.settings().vendorStoreName, session = batchLabel(batch);
    const QByteArray html = page.with((store.isEmpty() ? session : store) + " · 照片直播",
                                      {{"live", pages_[batch].isLive}, {"title", store}, {"session", session}});
    auto writing = storage_.put("events/" + batch + "/index.html", html, "text/html; charset=utf-8");
    co_await writing;
    // Set after the upload, so a failed one is repeated with the next write. It isn't saved, so
    // each run writes the page anew.
    pages_[batch].isWritten = true;
    // Failure is ignored here because the group's first photo brings the manifest again.
    if (batch == guest_.batch) async::detach(this, uploads_.announce(guest_), [](const Problem &) {});
}

QCoro::Task<> LivePage::writeList(BatchId batch) {
    const QJsonArray photos = listOf(uploads_.tasksOf(batch), storage_);
    const bool isLive = pages_[batch].isLive && !isComplete(batch);
    const QJsonObject list{{"stamp", batch},
                           {"cdnBase", ""},
                           {"live", isLive},
                           {"title", config_.settings().vendorStoreName},
                           {"updatedAt", QDateTime::currentMSecsSinceEpoch()},
                           {"photos", photos}};
    // The list is replaced at the same address again and again, hence "no-cache"; the page doesn't
    // ask for that.
    auto writing = storage_.put("events/" + batch + "/meta.json", json::compact(list),
                                "application/json; charset=utf-8", "no-cache");
    co_await writing;
    log(QStringLiteral("🔄 直播清单已刷新: %1 张 live=%2").arg(photos.size()).arg(isLive ? "true" : "false"));
    if (!std::exchange(pages_[batch].isPublished, true)) emit published(batch);
    // The group is forgotten only if the list that went up was a final one and still matches. If a
    // photo was replaced during the upload, its address differs, the group stays in open_, and
    // finishNext() can write it once more.
    if (!isLive && isComplete(batch) && photos == listOf(uploads_.tasksOf(batch), storage_)) remember(batch, false);
    co_await tellServer(batch);
}

QCoro::Task<> LivePage::tellServer(BatchId batch) {
    const QJsonObject told{{"machineId", api_.machineId()}, {"stamp", batch}};
    auto telling = api_.askAsMachine({.method = "POST", .path = "/api/machine/album-published", .body = told});
    try {
        co_await telling;
    } catch (const Problem &problem) { // it finds out by itself
        log("相册刷新通知待重试: " + problem.logged());
    }
}

void LivePage::remember(const BatchId &batch, bool isOpen) {
    if (open_.contains(batch) == isOpen) return;
    if (isOpen)
        open_ << batch;
    else
        open_.removeAll(batch);
    // The values come in as parameters because a coroutine keeps those in its own frame, while
    // captures would vanish with the lambda. The batches are a copy, so later changes to open_
    // don't touch this write.
    const auto save = [](PreferencesStore &preferences, QStringList batches) -> QCoro::Task<> {
        auto writing = preferences.writeTextList(openPages, batches);
        co_await writing;
    };
    async::detach(this, save(preferences_, open_), [](const Problem &) {});
}
