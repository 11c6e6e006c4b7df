#include "printing/print_history.h"

#include "base/json.h"

#include <QJsonDocument>

PrintJobRef PrintHistory::byKey(const QString &recordKey) const {
    const auto found = byKey_.find(recordKey);
    return found == byKey_.end() ? nullptr : records_[*found];
}

std::vector<PrintJobRef> PrintHistory::ofRequest(const QString &key) const {
    QList<size_t> positions = byRequest_.values(key);
    std::sort(positions.begin(), positions.end(), std::greater());
    std::vector<PrintJobRef> jobs;
    for (const size_t position : positions)
        jobs.push_back(records_[position]);
    return jobs;
}

void PrintHistory::put(const PrintJobRef &job) {
    const QString key = recordKey(*job);
    const auto known = byKey_.find(key);
    if (known == byKey_.end()) {
        records_.push_back(job);
        index(records_.size() - 1);
        return;
    }
    PrintJobRef &place = records_[*known];
    count(*place, -1);
    count(*job, 1);
    place = job; // keys of requests and groups never change
}

void PrintHistory::index(size_t position) {
    const PrintJob &job = *records_[position];
    byKey_[recordKey(job)] = position;
    for (const QString &key : {job.requestKey, job.copyGroupId, job.reprintOf})
        if (!job.remote && !key.isEmpty()) byRequest_.insert(key, position);
    count(job, 1);
}

void PrintHistory::count(const PrintJob &job, int sign) {
    if (!job.eventId.isEmpty()) printed_[job.eventId] += sign * completedCount(job);
}

std::optional<int> PrintHistory::baseline(const QString &eventId) const {
    const auto found = baselines_.find(eventId);
    return found == baselines_.end() ? std::nullopt : std::optional(*found);
}

std::optional<PrintHistory> PrintHistory::fromJson(const QByteArray &file) {
    const QJsonDocument document = QJsonDocument::fromJson(file);
    if (document.isNull()) return {};
    PrintHistory history;
    const QJsonObject object = document.object();
    for (const QJsonValue &key : object["dismissedQueueIds"].toArray()) {
        if (!key.isString()) return {};
        history.dismiss(key.toString());
    }
    const QJsonObject baselines = object["baselines"].toObject();
    for (auto entry = baselines.begin(); entry != baselines.end(); ++entry) {
        if (!entry.value().isDouble()) return {};
        history.setBaseline(entry.key(), int(entry.value().toDouble()));
    }
    const QJsonArray records = document.isArray() ? document.array() : object["records"].toArray(); // newest first
    history.records_.reserve(size_t(records.size()));
    RecordedProfiles profiles;
    for (qsizetype i = records.size() - 1; i >= 0; --i)
        if (auto job = PrintJob::fromJson(records[i].toObject(), profiles))
            history.put(std::make_shared<PrintJob>(std::move(*job)));
    return history;
}

// Record by record: the whole history as one JSON tree would need several times its size.
QByteArray PrintHistory::toJson() const {
    QJsonObject baselines;
    for (auto entry = baselines_.begin(); entry != baselines_.end(); ++entry)
        baselines[entry.key()] = entry.value();
    QByteArray file = R"({"version":2,"baselines":)" + json::compact(baselines) + R"(,"dismissedQueueIds":)" +
                      json::compact(QJsonArray::fromStringList(dismissed_.values())) + R"(,"records":[)";
    for (auto job = records_.rbegin(); job != records_.rend(); ++job) {
        if (job != records_.rbegin()) file += ',';
        file += json::compact((*job)->toJson());
    }
    return file + "]}";
}
