/*
 * Converts jobs and their documents to JSON records and back, and derives keys, batches and inbox
 * paths from plain strings. One field list per type serves both directions, since the visitor
 * passed to it either reads or writes, so a field added there is handled both ways. Source, phase,
 * settings and the nested jobs are converted by hand and have to be kept alike in both functions.
 * Reading throws when the id, the photos, the time of receipt or a known phase is missing.
 */
#include "photographer/photographer_job.h"

#include "base/json.h"
#include "photographer/job_writer.h"
#include "photos/photo_names.h"

#include <QFile>

namespace {

// In the order of PhotographerSource, whose value is the index here.
constexpr const char *sourceKeys[] = {"lan", "cloud", "folder"};
// In the order of JobPhase: Saved has the value 4 and gives "saved". These texts lie in the
// records, so one that is renamed makes older records unreadable.
constexpr const char *phaseKeys[] = {"received",     "processed", "awaiting_retouch",
                                     "composed",     "saved",     "print_dispatching",
                                     "print_queued", "done",      "needs_print_review"};

// Job is deduced as const for writing and as non-const for reading, so one list does for both.
template <class Job, class Visitor>
void eachField(Job &job, Visitor &&visit) {
    visit("id", job.id);
    visit("reprintOf", job.reprintOf);
    visit("originalName", job.originalName);
    visit("photoId", job.photoId);
    visit("photoNumber", job.photoNumber);
    visit("sourceNumber", job.sourceNumber);
    visit("eventId", job.eventId);
    visit("photoPaths", job.photos);
    visit("printCount", job.printCount);
    visit("templateId", job.templateId);
    visit("orientation", job.orientation);
    visit("width", job.width);
    visit("height", job.height);
    visit("receivedAt", job.receivedAt);
}

// Some names occur in a job as well; they don't clash, because the jobs are nested under keys of
// their own.
template <class Document, class Visitor>
void eachDocumentField(Document &document, Visitor &&visit) {
    visit("key", document.key);
    visit("activityDir", document.folder);
    visit("batchStamp", document.batch);
    visit("numberingVersion", document.numberingVersion);
    visit("photoId", document.photoId);
    visit("photoNumber", document.photoNumber);
    visit("sourceNumber", document.sourceNumber);
    visit("compositeNumber", document.compositeNumber);
    visit("reprintSourceKey", document.reprintSourceKey);
    visit("templateSelected", document.isDesignChosen);
    visit("compositePath", document.composite);
    visit("albumPath", document.albumPath);
    visit("archiveVersion", document.archiveVersion);
    visit("photoDigests", document.digests);
    visit("printJobId", document.printJobId);
    visit("error", document.error);
}

Problem unreadable(const char *key) {
    return Problem(QStringLiteral("摄影师任务记录无法读取：%1").arg(key), "unreadable_record");
}

} // namespace

QString photographerSourceKey(PhotographerSource source) { return sourceKeys[int(source)]; }

PhotographerSource photographerSourceFromKey(const QString &key) {
    for (int i = 0; i < int(std::size(sourceKeys)); ++i)
        if (key == sourceKeys[i]) return PhotographerSource(i);
    return PhotographerSource::Folder;
}

QString jobPhaseKey(JobPhase phase) { return phaseKeys[int(phase)]; }

QString JobDocument::name() const {
    if (!photoNumber.isEmpty()) return photoNumber;
    return job.originalName.isEmpty() ? job.id : job.originalName;
}

// The album's path is given when archiveVersion is 1 and the composite is gone; with version 0 a
// missing composite is still returned. Looks at the disk on each call with version 1.
QString JobDocument::print() const { return archiveVersion != 1 || QFile::exists(composite) ? composite : albumPath; }

PhotographerJob photographerJobFromJson(const QJsonObject &object) {
    PhotographerJob job;
    eachField(job, RecordReader(object));
    job.source = photographerSourceFromKey(json::text(object, u"source"));
    job.settings = json::object(object, u"processingSnapshot");
    if (job.id.isEmpty()) throw unreadable("id");
    // Other code calls photos.first() without asking, so an empty list mustn't get past here.
    if (job.photos.isEmpty()) throw unreadable("photoPaths");
    if (!job.receivedAt.isValid()) throw unreadable("receivedAt");
    return job;
}

QJsonObject toJson(const PhotographerJob &job) {
    QJsonObject object;
    eachField(job, JobWriter(object));
    object["source"] = photographerSourceKey(job.source);
    object["processingSnapshot"] = job.settings.isEmpty() ? QJsonValue() : QJsonValue(job.settings);
    return object;
}

JobDocument jobDocumentFromJson(const QJsonObject &object) {
    JobDocument document;
    eachDocumentField(document, RecordReader(object));
    if (!isPhotoNumber(document.photoNumber)) document.photoNumber.clear(); // no print can carry it: it gets another
    // Both nested jobs go through the same checks, so damage in either makes the whole document
    // unreadable.
    document.job = photographerJobFromJson(json::object(object, u"item"));
    document.delivered = photographerJobFromJson(json::object(object, u"originalItem"));
    document.processed = json::texts(object, u"processedPaths");
    document.design = json::object(object, u"template");
    const QString phase = json::text(object, u"phase");
    const auto known = std::find(std::begin(phaseKeys), std::end(phaseKeys), phase);
    // Unlike an unknown source, an unknown phase has no fallback: a guessed one could skip steps
    // or print again.
    if (known == std::end(phaseKeys)) throw unreadable("phase");
    document.phase = JobPhase(known - std::begin(phaseKeys));
    return document;
}

QJsonObject toJson(const JobDocument &document) {
    QJsonObject object;
    eachDocumentField(document, JobWriter(object));
    object["item"] = toJson(document.job);
    object["originalItem"] = toJson(document.delivered);
    if (!document.processed.isEmpty()) object["processedPaths"] = QJsonArray::fromStringList(document.processed);
    object["template"] = document.design.isEmpty() ? QJsonValue() : QJsonValue(document.design);
    object["phase"] = jobPhaseKey(document.phase);
    return object;
}

// Hashes a JSON array, which keeps the two parts apart and a missing event (null) distinct from
// one named "null". The key names the job's folder, so another form of this text would no longer
// find the existing ones.
QString jobKey(const QString &eventId, const QString &id) {
    const QJsonValue event = eventId.isEmpty() ? QJsonValue() : QJsonValue(eventId);
    return sha256Hex(QString::fromUtf8(json::compact(QJsonArray{event, id})));
}

// Depends on nothing but the two ids, so it comes out the same before and after the upload: event
// e1 and id 7 hash "lan:e1:7".
QString batchOfUpload(const QString &eventId, const QString &id) {
    return "pho_" + sha256Hex("lan:" + eventId + ":" + id);
}

QString inboxOf(const QString &file) {
    const QString name = "/" + inboxName;
    const qsizetype place = file.lastIndexOf(name + "/");
    return place < 0 ? QString() : file.first(place + name.size());
}
