/*
 * Finds which of an event's prints the server lacks, and turns prints into records for the other
 * booths and back. comparePrints reads the remembered digests on its first call, sets them against
 * the digests of the local prints and returns the records that differ; once the server has
 * answered, rememberPrints keeps the new digests in KnownPrints and in the file. Comparing marks
 * nothing as sent, so news that never arrived is found again the next time.
 */
#include "cloud/sync/print_comparison.h"

#include "base/files.h"
#include "base/json.h"
#include "base/stored_record.h"

#include <QCryptographicHash>

namespace {

// These travel; a record from elsewhere may hold more, which is left out.
const char *const sharedKeys[] = {
    "recordId",     "photoId", "photoNumber", "reprintOf",  "templateName", "printerId",       "printerName",
    "copies",       "status",  "createdAt",   "finishedAt", "auditVersion", "completedCopies", "paperUncertainUnits",
    "outputMessage"};

// QJsonObject sorts its keys, so records with equal content give equal text and the same digest,
// whatever order the fields were set in.
QString digestOf(const QJsonObject &record) {
    return QCryptographicHash::hash(json::compact(record), QCryptographicHash::Sha256).toHex();
}

void load(KnownPrints &known, const QString &file) {
    if (std::exchange(known.isLoaded, true)) return;
    // Text that doesn't parse counts as an empty object: no digest is known then, and each local
    // print is news.
    const auto stored = json::parseObject(readFile(file)).value_or(QJsonObject());
    known.isReported = json::flag(stored, u"initialized");
    known.revision = json::integer(stored, u"revision");
    const QJsonObject jobs = json::object(stored, u"jobs");
    for (auto job = jobs.begin(); job != jobs.end(); ++job)
        known.digests[job.key()] = job->toString();
}

} // namespace

QJsonObject toSharedPrint(const PrintJob &job) {
    const QJsonObject stored = job.toJson();
    QJsonObject record;
    for (const char *key : sharedKeys)
        record[QLatin1String(key)] = stored[QLatin1String(key)];
    const RecordWriter write(record); // the server and the other booths know these as local times
    write("createdAt", job.createdAt);
    write("finishedAt", job.finishedAt);
    const PrinterProfile *const profile = job.submittedProfile.get();
    if (job.photoNumber.isEmpty()) record["photoNumber"] = "编号生成中";
    if (profile && !profile->printerName.isEmpty()) record["printerName"] = profile->printerName;
    record["completedCopies"] = completedCount(job);
    record["printMode"] = profile ? QJsonValue(profile->printMode) : QJsonValue();
    record["paperMedia"] = profile ? QJsonValue(profile->paperSize) : QJsonValue();
    return record;
}

std::optional<PrintJob> fromSharedPrint(const QJsonObject &record, const QString &eventId, const QString &eventName) {
    QJsonObject stored;
    // printMode and paperMedia, which toSharedPrint adds, aren't among these keys and so don't
    // come back.
    for (const char *key : sharedKeys)
        stored[QLatin1String(key)] = record[QLatin1String(key)];
    const QString id = json::text(record, u"recordId");
    if (id.isEmpty()) return {};
    stored["id"] = "cloud-" + id;
    stored["eventId"] = eventId;
    stored["eventName"] = eventName;
    // comparePrints skips remote jobs; without this mark the booth would report another's print as
    // its own.
    stored["remote"] = true;
    stored["sourceMachineId"] = json::text(record, u"machineId");
    stored["title"] = json::text(record, u"photoNumber", "云端照片");
    return PrintJob::fromJson(stored);
}

PrintNews comparePrints(KnownPrints &known, const QString &file, const std::vector<PrintJobRef> &jobs) {
    load(known, file);
    PrintNews news{.isReported = known.isReported, .revision = known.revision};
    news.digests.reserve(qsizetype(jobs.size()));
    for (const PrintJobRef &job : jobs) {
        if (job->remote) continue;
        const QString key = recordKey(*job);
        auto &[compared, digest] = known.compared[key];
        QJsonObject record;
        if (compared != job) {
            record = toSharedPrint(*job);
            compared = job;
            digest = digestOf(record);
        }
        news.digests[key] = digest;
        news.completedCopies += completedCount(*job);
        // The record is empty if the digest was reused. It is then built only when the server
        // lacks it, so an unchanged print that is already known costs no conversion.
        if (known.digests.value(key) != digest) news.records << (record.isEmpty() ? toSharedPrint(*job) : record);
    }
    return news;
}

void rememberPrints(KnownPrints &known, const QString &file, const PrintNews &news) {
    // No write without new records or a new revision, except the first time, when the report
    // itself has to be noted even if the event has no prints.
    if (known.isReported && known.revision == news.revision && news.records.isEmpty()) return;
    known.isReported = true;
    known.revision = news.revision;
    known.digests = news.digests;
    QJsonObject jobs;
    for (auto job = news.digests.begin(); job != news.digests.end(); ++job)
        jobs[job.key()] = *job;
    replaceFile(file, json::compact(QJsonObject{{"initialized", true}, {"jobs", jobs}, {"revision", news.revision}}));
}
