/*
 * Loads the upload list from its ledger in a worker and appends later changes to it. load() must
 * come first, since it makes the ledger_ that write() uses; fold() does nothing until then. The
 * form given to the ledger tells how a whole list is read and written, how a logged change is
 * applied and what to fall back on.
 */
#include "cloud/uploads/upload_store.h"

#include "base/json.h"
#include "photos/photo_search.h"

#include <QDir>

namespace {

using Ledger = LedgerFile<UploadList>;

// A change holds whole tasks in their new state, as write() puts them there. As put() replaces by
// key, applying a change twice ends in the same list.
void apply(UploadList &list, const QJsonObject &change) {
    for (const QJsonValue &record : json::array(change, u"tasks"))
        if (auto task = uploadTaskFromJson(record.toObject())) list.put(std::make_shared<UploadTask>(*std::move(task)));
}

// A list of its own, or the first change would copy it while people look at a page. Older booths left tasks without an
// event.
UploadList withEvents(const UploadList &stored) {
    UploadList list;
    for (const UploadTaskRef &task : stored.tasks()) {
        if (!task->eventId.isEmpty() || task->status == UploadStatus::Success) {
            list.put(task);
            continue;
        }
        // A shared task is const, so a copy gets the event that its file belongs to and takes the
        // old one's place under the same key.
        UploadTask known = *task;
        known.eventId = eventOfFile(task->path).value_or(EventManifest()).eventId;
        list.put(std::make_shared<UploadTask>(std::move(known)));
    }
    return list;
}

} // namespace

QCoro::Task<UploadList> UploadStore::load(bool startsAnew) {
    const auto read = [path = path_, startsAnew] {
        QDir().mkpath(QFileInfo(path).path());
        const auto rebuild = [path, startsAnew](const QString &aside) {
            // With nothing set aside the list starts empty; otherwise the backup is tried, and
            // only `startsAnew` lets an unreadable one become an empty list.
            const auto kept = aside.isEmpty() ? UploadList() : UploadList::fromJson(readFile(path + ".bak"));
            if (!kept && !startsAnew) throw Problem("上传队列无法读取", "damaged");
            if (!aside.isEmpty())
                qWarning().noquote() << "[CloudUpload] ⚠️ 损坏的上传队列已保留:" << aside;
            return kept.value_or(UploadList());
        };
        const Ledger::Form form{UploadList::fromJson, &UploadList::toJson, apply, rebuild};
        const auto ledger = std::make_shared<Ledger>(path, form);
        UploadList list = withEvents(ledger->read());
        return std::pair(ledger, std::move(list));
    };
    auto reading = async::inWorker(read);
    auto [ledger, list] = co_await reading;
    // Set only after the worker is done, so a load that throws leaves ledger_ as it was.
    ledger_ = std::make_unique<LedgerQueue<UploadList>>(ledger);
    co_return std::move(list);
}

QCoro::Task<> UploadStore::write(QList<UploadTaskRef> changed) {
    QJsonArray records;
    for (const UploadTaskRef &task : changed)
        records << toJson(*task);
    const QJsonObject change{{"tasks", records}};
    co_await ledger_->append(change);
}

QCoro::Task<> UploadStore::fold() {
    if (ledger_) co_await ledger_->fold();
}
