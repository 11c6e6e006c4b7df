/*
 * Turns the record of a retouching job into JSON and back, and decides whether a returned file
 * belongs to a photo. The plain fields are listed once for both directions: a RecordReader fills
 * them in, and a JobWriter writes them out. The job and the list of parts are nested, so the two
 * conversions handle them themselves.
 */
#include "photographer/retouch_record.h"

#include "base/json.h"
#include "photographer/job_writer.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace {

// Part may be const, for writing. Renaming a key here loses that value in records already on the
// disk.
template <class Part, class Visitor>
void eachPartField(Part &part, Visitor &&visit) {
    visit("stem", part.stem);
    visit("cacheStem", part.cacheStem);
    visit("source", part.source);
    visit("exported", part.exported);
    visit("returned", part.returned);
    visit("externalReturn", part.externalReturn);
}

template <class Record, class Visitor>
void eachField(Record &record, Visitor &&visit) {
    visit("key", record.key);
    visit("outDir", record.outDir);
    visit("error", record.error);
    visit("completedAt", record.completedAt);
}

} // namespace

// Also true without parts, which is why a record without any is refused when it is read.
bool RetouchRecord::isBack() const {
    return std::none_of(parts.begin(), parts.end(), [](const Part &part) { return part.returned.isEmpty(); });
}

RetouchRecord retouchRecordFromJson(const QJsonObject &object) {
    RetouchRecord record;
    eachField(record, RecordReader(object));
    record.job = photographerJobFromJson(json::object(object, u"item"));
    for (const QJsonValue &entry : json::array(object, u"parts")) {
        const QJsonObject part = entry.toObject();
        eachPartField(record.parts.emplace_back(), RecordReader(part));
    }
    if (record.key.isEmpty() || record.parts.isEmpty()) throw Problem("第三方任务没有照片", "unreadable_record");
    return record;
}

QJsonObject toJson(const RetouchRecord &record) {
    QJsonObject object;
    eachField(record, JobWriter(object));
    object["item"] = toJson(record.job);
    QJsonArray parts;
    for (const RetouchRecord::Part &part : record.parts) {
        QJsonObject written;
        eachPartField(part, JobWriter(written));
        parts << written;
    }
    object["parts"] = parts;
    // Derived from completedAt and not read back.
    object["status"] = record.completedAt.isValid() ? "done" : "waiting";
    return object;
}

bool isRetouched(const QString &file, const QString &stem) {
    static const QRegularExpression photo("\\.(jpe?g|png|webp)$", QRegularExpression::CaseInsensitiveOption);
    const QString name = QFileInfo(file).completeBaseName().toLower(), own = stem.toLower();
    if (!photo.match(file).hasMatch()) return false;
    // A separator must follow the stem: for "0001", "0001_edited.JPG" and "0001 (2).png" match,
    // but "00012.jpg" doesn't.
    return name == own || name.startsWith(own + "_") || name.startsWith(own + "-") || name.startsWith(own + " (");
}
