#pragma once

#include "cloud/uploads/upload_task.h"

#include <QHash>
#include <QSet>
#include <array>
#include <functional>
#include <set>

// All uploads that ever were, in the order in which they came. None is ever removed, so finished ones are known.
class UploadList {
public:
    static std::optional<UploadList> fromJson(const QByteArray &json); // nothing if it is damaged
    QByteArray toJson() const;

    // In the place of the task with the same key, or as the last one.
    void put(UploadTaskRef task);

    const QList<UploadTaskRef> &tasks() const { return tasks_; }
    UploadTaskRef find(const QString &key) const;
    QList<UploadTaskRef> ofBatch(const BatchId &batch) const;
    UploadTaskRef nextPending(const std::function<bool(const QString &key)> &isBusy) const;
    int count(UploadStatus status) const { return counts_[size_t(status)]; }

private:
    QList<UploadTaskRef> tasks_;
    QHash<QString, int> places_; // by key
    QHash<BatchId, QList<int>> batches_;
    std::set<std::pair<UploadTurn, int>> pending_;
    std::array<int, 5> counts_{};
};
