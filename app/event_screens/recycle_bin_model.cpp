/*
 * Reads the bin's records on request, lists them for the dialog and restores one by its place in
 * that list. open() fills records_ and then emits opened, upon which events() is to be read again;
 * restoring leaves records_ as it is. Both run as detached coroutines that check whether the model
 * still exists before they touch it, and their failures end as notices.
 */
#include "event_screens/recycle_bin_model.h"

#include "event_screens/event_editor_model.h"

#include <QFileInfo>
#include <QPointer>

QList<RecycledEvent> RecycleBinModel::events() const {
    QList<RecycledEvent> events;
    for (const RecycleRecord &record : records_) {
        const QString time = QDateTime::fromMSecsSinceEpoch(record.deletedAt).toString("yyyy-MM-dd HH:mm:ss");
        // Without an event id the record has no event to take a name from, so its folder's name is
        // shown.
        const QString name = record.event.id.isEmpty() ? QFileInfo(record.folder).fileName() : record.event.name;
        events << RecycledEvent{name, time, record.movesFiles, record.problem};
    }
    return events;
}

void RecycleBinModel::open() {
    async::detach(this, read(), [this](const Problem &problem) {
        tell("event_bin_unreadable", NoticeService::Problem, {{"reason", problem.text()}});
    });
}

QCoro::Task<> RecycleBinModel::read() {
    const QPointer self = this;
    auto reading = bin_.records();
    const QList<RecycleRecord> records = co_await reading;
    if (!self) co_return;
    // Reached only when the reading succeeded: after a failure the former list stays.
    records_ = records;
    emit opened();
}

void RecycleBinModel::restore(int index) {
    if (index < 0 || index >= records_.size()) return;
    async::detach(this, restoreNow(records_[index]), [this](const Problem &problem) {
        tell("event_not_restored", NoticeService::Problem, {{"reason", problem.text()}});
    });
}

// Takes the record by value, since open() may replace records_ during the wait and a reference
// into it would dangle.
QCoro::Task<> RecycleBinModel::restoreNow(RecycleRecord record) {
    const QPointer self = this;
    auto restoring = bin_.restore(record);
    const QStringList missing = co_await restoring;
    if (!self) co_return;
    if (missing.isEmpty())
        tell("event_restored", NoticeService::Success);
    else
        tell("event_restored_files_gone", NoticeService::Info, {{"count", missing.size()}, {"file", missing.first()}});
}

void RecycleBinModel::tell(const QString &key, NoticeService::Tone tone, const QVariantMap &values) {
    notices_.show(locale_.text(key, values), tone, eventNoticeTime);
}
