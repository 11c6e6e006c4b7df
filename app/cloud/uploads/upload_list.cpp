/*
 * Keeps the upload tasks in the order of their arrival, with indexes that hold positions in that
 * list: by key, by batch and by pending turn. Only put() changes the list, its indexes and the
 * counts, and fromJson() fills a list through it too, so they stay in step. The lookups just
 * follow an index.
 */
#include "cloud/uploads/upload_list.h"

#include "base/json.h"

std::optional<UploadList> UploadList::fromJson(const QByteArray &json) {
    const auto records = json::parseArray(json);
    if (!records) return {};
    UploadList list;
    QSet<QString> texts; // a year's tasks share most of theirs
    // QSet::insert() gives back the element that is there if an equal one is, so each text drops
    // its own buffer for the shared one.
    const auto share = [&texts](QString &text) { text = *texts.insert(text); };
    for (const QJsonValue &record : *records) {
        auto task = uploadTaskFromJson(record.toObject());
        if (!task) {
            qWarning("[CloudUpload] ⚠️ 跳过一条无法读取的上传记录");
            continue;
        }
        for (QString *text : {&task->batch, &task->kind, &task->eventId, &task->storeId, &task->error})
            share(*text);
        list.put(std::make_shared<UploadTask>(*std::move(task)));
    }
    return list;
}

QByteArray UploadList::toJson() const {
    QByteArray json = "[";
    for (const UploadTaskRef &task : tasks_)
        json += (json.size() > 1 ? ",\n" : "") + json::compact(::toJson(*task));
    return json + "]";
}

void UploadList::put(UploadTaskRef task) {
    const auto known = places_.constFind(task->key);
    // A key that is not known gets the place behind the last one, which is how the next line tells
    // a new task from a replacement.
    const int place = known == places_.cend() ? int(tasks_.size()) : *known;
    if (place == tasks_.size()) {
        places_.insert(task->key, place);
        batches_[task->batch] << place;
        tasks_ << task;
    } else {
        // A task counts only while it isn't gone, so the old one leaves by the test by which it
        // came: a successful task put again as gone takes 1 off here and adds 0 below.
        counts_[size_t(tasks_[place]->status)] -= !tasks_[place]->isGone;
        // It was filed under its old turn, so this must come before the task is replaced. For one
        // that wasn't pending it does nothing.
        pending_.erase({tasks_[place]->turn, place});
        tasks_[place] = task;
    }
    counts_[size_t(task->status)] += !task->isGone;
    if (task->status == UploadStatus::Pending) pending_.insert({task->turn, place});
}

UploadTaskRef UploadList::find(const QString &key) const {
    const auto place = places_.constFind(key);
    return place == places_.cend() ? nullptr : tasks_[*place];
}

QList<UploadTaskRef> UploadList::ofBatch(const BatchId &batch) const {
    QList<UploadTaskRef> found;
    for (int place : batches_.value(batch))
        found << tasks_[place];
    return found;
}

UploadTaskRef UploadList::nextPending(const std::function<bool(const QString &key)> &isBusy) const {
    // The set sorts by turn and then by place, so this finds the earliest free task of the most
    // urgent turn.
    for (const auto &[turn, place] : pending_)
        if (!isBusy(tasks_[place]->key)) return tasks_[place];
    return nullptr;
}
