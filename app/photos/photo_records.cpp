/*
 * Reads and writes the JSON files that lie beside the photos: event.json for an event, one in
 * .photo-info for a photo or a design, one in .batches for a batch. What concerns a single photo
 * is answered with nothing, or from its file name, if its file doesn't help. A batch's record is
 * stricter: missing, unreadable and damaged are told apart, since the caller replaces it as a
 * whole. BatchRecord keeps the JSON object itself, so keys it doesn't know survive a change.
 */
#include "photos/photo_records.h"

#include "base/files.h"
#include "base/json.h"
#include "base/stored_record.h"
#include "photos/photo_number_mark.h"

#include <QDir>
#include <QRegularExpression>
#include <stdexcept>

namespace {

// Each is left out of the record while it is empty.
template <class Info, class Visitor>
void visitTexts(Info &info, Visitor &&visit) {
    // Reading and writing share this list, so a text added here is handled by both. The keys are
    // those in the files; under a changed one, stored texts would no longer be found.
    visit("number", info.number);
    visit("batch", info.batch);
    visit("sourceNumber", info.sourceNumber);
    visit("originalName", info.originalName);
    visit("variant", info.variant);
    visit("eventId", info.eventId);
    visit("groupDir", info.groupFolder);
    visit("templateId", info.templateId);
    visit("identityKey", info.identityKey);
    visit("printNumber", info.printNumber);
    visit("design", info.design);
}

} // namespace

QString choosePath(const QString &numbered, const QString &plain, const std::function<bool(const QString &)> &isMine) {
    // The size is 0 for a missing file too, so `isMine` is asked about files with content, and an
    // empty leftover is simply reused.
    if (QFileInfo(numbered).size() == 0 || isMine(numbered)) return numbered;
    qInfo().noquote() << "[PhotoArchive] ⚠️ 编号已被其他照片使用，改用兼容文件名:" << numbered;
    return plain;
}

std::optional<EventManifest> readEventManifest(const QString &folder) {
    const auto object = json::parseObject(readFile(folder + "/event.json"));
    if (!object || json::text(*object, u"eventId").isEmpty()) return {};
    return EventManifest{json::text(*object, u"eventId"),
                         json::text(*object, u"eventName", json::text(*object, u"name"))};
}

void writeEventManifest(const QString &folder, const EventManifest &manifest) {
    // Starts from an empty object: other keys of an existing event.json, "name" among them, are
    // gone afterwards.
    QJsonObject object{{"eventId", manifest.eventId}};
    if (!manifest.eventName.isEmpty()) object["eventName"] = manifest.eventName;
    replaceFile(folder + "/event.json", json::compact(object));
}

// "/a/b.jpg" has "/a/.photo-info/b.jpg.json". The ending stays in the name, so that b.jpg and
// b.png don't share a file.
QString photoInfoFile(const QString &photo) {
    const QFileInfo file(photo);
    return file.path() + "/.photo-info/" + file.fileName() + ".json";
}

std::optional<PhotoInfo> readPhotoInfo(const QString &photo) {
    if (!PhotoName::parse(QFileInfo(photo).fileName())) return {};
    const auto object = json::parseObject(readFile(photoInfoFile(photo)));
    if (!object) return {};
    PhotoInfo info;
    const RecordReader read(*object, RecordReader::Forgiving);
    visitTexts(info, read);
    read("capturedAtMs", info.capturedAt);
    info.kind = photoKindFromKey(json::text(*object, u"sub"));
    // Limited before it is narrowed to int: 5000000000 becomes 1000000 instead of some wrapped
    // value, and -3 becomes 0, which stands for no index.
    info.index = int(std::clamp<qint64>(json::integer(*object, u"index"), 0, 1'000'000));
    info.isEventComposite = json::text(*object, u"kind") == "eventComposite";
    return info;
}

QByteArray toJson(const PhotoInfo &info) {
    QJsonObject object;
    visitTexts(info, [&](const char *key, const QString &text) {
        if (!text.isEmpty()) object[QLatin1String(key)] = text;
    });
    if (info.kind) object["sub"] = photoKindKey(*info.kind);
    if (info.index > 0) object["index"] = info.index;
    if (info.isEventComposite) object["kind"] = "eventComposite";
    if (info.capturedAt) object["capturedAtMs"] = *info.capturedAt;
    return json::compact(object);
}

// The file is named after the digest of its content, so prints with the same design share one, and
// an existing one needs no rewriting. The digest returned belongs in PhotoInfo::design;
// designOfPrint looks for it beside the print, so `folder` must be the print's own.
QString keepDesign(const QString &folder, const QJsonObject &design) {
    if (design.isEmpty()) return {};
    const QByteArray content = json::compact(design);
    const QString digest = sha256Hex(QString::fromUtf8(content)), file = photoInfoFile(folder + "/" + digest);
    if (!QFile::exists(file)) replaceFile(file, content);
    return digest;
}

QJsonObject designOfPrint(const QString &print) {
    const auto info = readPhotoInfo(print);
    if (!info || info->design.isEmpty()) return {};
    const QString file = photoInfoFile(QFileInfo(print).path() + "/" + info->design);
    return json::parseObject(readFile(file)).value_or(QJsonObject());
}

QString displayNameOf(const QString &photo) {
    static const QRegularExpression inside("-n(\\d{4,})(?:-|$)");
    static const QRegularExpression first("^([A-Za-z\\x{4e00}-\\x{9fff}_]{0,8}\\d{4,})(?:-|_|$)");
    const QFileInfo file(photo);
    const QString ending = file.suffix().isEmpty() ? QString() : "." + file.suffix();
    if (const auto info = readPhotoInfo(photo); info && !info->number.isEmpty()) return info->number + ending;
    // The order matters: "20240101-n0042.jpg" fits both forms, and only the first one tried gives
    // "0042.jpg" instead of "20240101.jpg". "A0042_x.jpg" fits the second and gives "A0042.jpg".
    for (const QRegularExpression &form : {inside, first})
        if (const auto match = form.match(file.completeBaseName()); match.hasMatch()) return match.captured(1) + ending;
    return file.fileName();
}

std::optional<BatchId> importedCompositeBatch(const QString &photo, const QString &eventId,
                                              const QString &groupFolder) {
    const auto info = readPhotoInfo(photo);
    if (!info || !info->isEventComposite || info->identityKey.isEmpty()) return {};
    if (info->eventId != eventId || info->groupFolder != groupFolder) return {};
    // Worked out anew from the event and the identity key; if the batch noted in the info differs,
    // it isn't taken for an import.
    const BatchId batch = photoIdFor("import:" + eventId + ":" + info->identityKey);
    return info->batch == batch ? std::optional(batch) : std::nullopt;
}

std::optional<BatchId> batchOfPhoto(const QString &photo) {
    const auto info = readPhotoInfo(photo);
    return info && !info->batch.isEmpty() ? info->batch : batchInFileName(QFileInfo(photo).fileName());
}

std::optional<int> originalIndexInBatch(const QString &photo, const BatchId &batch) {
    if (batchOfPhoto(photo) != batch) return {};
    // If there is an info, it decides alone: one of another kind, or without an index, gives
    // nothing even if the file name looks like an original's.
    if (const auto info = readPhotoInfo(photo))
        return info->kind == PhotoKind::Original && info->index > 0 ? std::optional(info->index) : std::nullopt;
    return originalIndexInFileName(QFileInfo(photo).fileName(), batch);
}

// 4 has a number for each photo; 3 has one for the source and one for the composite of the whole
// batch; 2 has none in the record, and the allocator knows it by the batch.
int BatchRecord::version() const { return int(json::integer(json_, u"numberingVersion")); }

std::optional<BatchRecord::Photo> BatchRecord::photo(int index) const {
    const QJsonObject entry = json_["photoNumbers"][QString::number(index)].toObject();
    const Photo photo{json::text(entry, u"id"), json::text(entry, u"number"), json::text(entry, u"originalName"),
                      json::text(entry, u"cameraSuffix")};
    // An entry without an id or with a malformed number counts as missing, so that the photo is
    // numbered through the allocator again.
    return photo.id.isEmpty() || !isPhotoNumber(photo.number) ? std::nullopt : std::optional(photo);
}

QString BatchRecord::sourceNumber(int index) const {
    if (version() == 4) return photo(index).value_or(Photo()).number;
    return version() == 3 ? text("sourceNumber") : QString();
}

std::optional<PhotoNumber> BatchRecord::compositeNumber(const QString &eventId) const {
    // In version 4 a print carries the number of photo 1, whichever photo was asked about; until
    // that one has a number, there is none for the print.
    const Photo first = version() == 4   ? photo(1).value_or(Photo())
                        : version() == 3 ? Photo{text("compositePhotoId"), text("compositeNumber"), {}, {}}
                                         : Photo();
    if (first.id.isEmpty() || first.number.isEmpty() || eventId.isEmpty()) return {};
    return PhotoNumber{first.id, first.number, eventId};
}

void BatchRecord::setPhoto(int index, const Photo &photo, const QString &numberSource) {
    QJsonObject entry{{"id", photo.id}, {"number", photo.number}, {"originalName", photo.originalName}};
    if (!photo.cameraSuffix.isEmpty()) entry["cameraSuffix"] = photo.cameraSuffix;
    // A copy, which has to be put back for the change to reach the record.
    QJsonObject photos = json_["photoNumbers"].toObject();
    photos[QString::number(index)] = entry;
    json_["photoNumbers"] = photos;
    json_["numberingVersion"] = 4;
    json_["numberSource"] = numberSource;

    // The first photo stands for the whole batch: composites carry its number.
    const Photo first = this->photo(1).value_or(photo);
    // These keys speak for the whole batch, as in version 3. If photo 2 is numbered first, they
    // hold its values until photo 1 gets a number and replaces them.
    json_["originalName"] = first.originalName;
    if (!first.cameraSuffix.isEmpty()) json_["cameraSuffix"] = first.cameraSuffix;
    json_["sourcePhotoId"] = json_["compositePhotoId"] = first.id;
    json_["sourceNumber"] = json_["compositeNumber"] = first.number;
}

void BatchRecord::setFacts(const QJsonObject &facts) {
    // Replaces whole values: a fact that is an object isn't merged with the one stored under its
    // key.
    for (auto fact = facts.begin(); fact != facts.end(); ++fact)
        json_[fact.key()] = fact.value();
}

QString batchRecordFile(const QString &folder, const BatchId &batch) { return folder + "/.batches/" + batch + ".json"; }

std::optional<BatchRecord> readBatchRecord(const QString &folder, const BatchId &batch) {
    QFile file(batchRecordFile(folder, batch));
    const bool isOpen = file.open(QIODevice::ReadOnly);
    if (!isOpen && !file.exists()) return {};
    const QByteArray content = file.readAll();
    // Checked after reading, since an error halfway leaves cut content. Taken for damage, that
    // would make the caller set a good file aside; without the code it is reported as unreadable.
    if (!isOpen || file.error() != QFile::NoError)
        throw Problem("照片批次记录无法读取：" + file.fileName(), {}, file.errorString());
    if (const auto object = json::parseObject(content)) return BatchRecord(*object);
    throw Problem("照片批次记录已损坏：" + file.fileName(), damagedRecord);
}

std::optional<PhotoNumber> numberOfPrint(const QString &print) {
    const auto info = readPhotoInfo(print);
    if (!info || info->printNumber.isEmpty()) return {};
    try {
        const auto record = readBatchRecord(info->groupFolder, info->batch);
        const auto number = record ? record->compositeNumber(info->eventId) : std::nullopt;
        // The record may have got another number since the print was made; then it says nothing
        // about this print.
        if (number && number->number == info->printNumber) return number;
    } catch (const Problem &) {
    }
    const auto carried = readPhotoNumber(readFile(print)); // its photos' disk has another path now
    // Without an id the number can still be shown, but it isn't tied to an entry in a record.
    return carried && carried->number == info->printNumber ? *carried
                                                           : PhotoNumber{{}, info->printNumber, info->eventId};
}
