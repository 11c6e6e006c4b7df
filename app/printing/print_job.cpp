/*
 * Turns print jobs into JSON records and back, and works out from a job what its record may lack:
 * keys, printer and finished copies. Reading and writing run through the same two field lists,
 * while dates, flags, status and profile are handled singly in readJob and toJson. What the key
 * functions derive is written into the record, so a derived key is a stored one from then on. The
 * rules at the end judge a job by its status and counts, and the repair returns a changed copy.
 */
#include "printing/print_job.h"

#include "base/json.h"
#include "base/stored_record.h"
#include "photos/photo_number.h"

using namespace Qt::StringLiterals;

namespace {

// The place of a name is the numeric value of its PrintJobStatus: "done" is at 2, as Done is.
// toJson and readJob both rely on this, so a new status needs its name at the same place.
const QStringList statusNames{"queued", "printing", "done", "unprinted", "cancelled", "error"};

// Job is deduced as PrintJob for reading and as const PrintJob for writing, so that one list
// serves both ways.
template <class Job, class Visitor>
void visitPlainFields(Job &job, Visitor &&visit) {
    visit("id", job.id);
    visit("copyIndex", job.copyIndex);
    visit("copyTotal", job.copyTotal);
    visit("assignmentConfirmed", job.assignmentConfirmed);
    visit("auditVersion", job.auditVersion);
    visit("title", job.title);
    visit("templateName", job.templateName);
    visit("copies", job.copies);
    visit("priority", job.priority);
    visit("pageProgress", job.pageProgress);
    visit("pageTotal", job.pageTotal);
    visit("completedCopies", job.completedCopies);
    visit("paperUncertainUnits", job.paperUncertainUnits);
}

// Kept apart from the plain fields because toJson gives these to another writer. Reading treats
// both lists alike.
template <class Job, class Visitor>
void visitOptionalTexts(Job &job, Visitor &&visit) {
    visit("recordId", job.recordId);
    visit("photoId", job.photoId);
    visit("photoNumber", job.photoNumber);
    visit("photoFile", job.photoFile);
    visit("reprintOf", job.reprintOf);
    visit("requestKey", job.requestKey);
    visit("copyGroupId", job.copyGroupId);
    visit("sourceMachineId", job.sourceMachineId);
    visit("printerId", job.printerId);
    visit("printerName", job.printerName);
    visit("sessionRef", job.sessionRef);
    visit("templateId", job.templateId);
    visit("previewAsset", job.previewAsset);
    visit("srcAsset", job.srcAsset);
    visit("inputAsset", job.inputAsset);
    visit("documentAsset", job.documentAsset);
    visit("documentSha256", job.documentSha256);
    visit("eventId", job.eventId);
    visit("eventName", job.eventName);
    visit("profileId", job.profileId);
    visit("outputMessage", job.outputMessage);
}

PrintJob readJob(const QJsonObject &object, RecordedProfiles &profiles) {
    PrintJob job;
    const RecordReader read(object);
    visitPlainFields(job, read);
    visitOptionalTexts(job, read);
    read("createdAt", job.createdAt);
    read("finishedAt", job.finishedAt);
    // This keeps the moment and changes only how it is expressed. The invalid time of an
    // unfinished job stays invalid.
    for (QDateTime *time : {&job.createdAt, &job.finishedAt})
        *time = time->toLocalTime();
    // Compared with true, a missing key, a null or a value of another type counts as false and is
    // no failure.
    job.remote = object["remote"_L1] == true;
    job.awaitingDispatch = object["awaitingDispatch"_L1] == true;
    job.paperAttempted = object["paperAttempted"_L1] == true;
    // An unknown or missing status gives -1 and is read as Done, so the job counts as over and is
    // not repaired after a restart.
    const qsizetype status = statusNames.indexOf(object["status"_L1].toString());
    job.status = status < 0 ? PrintJobStatus::Done : PrintJobStatus(status);
    // The null that toJson writes for a job without a profile is no object and leaves the pointer
    // empty.
    if (const QJsonValue profile = object["submittedProfile"_L1]; profile.isObject())
        job.submittedProfile = profiles.read(profile.toObject());
    return job;
}

} // namespace

// Whole texts are compared before prefixes, and case counts. Whatever matches nothing, the empty
// text too, is Other.
PrintOrigin originOf(const QString &sessionRef) {
    if (sessionRef == testPageRef) return PrintOrigin::TestPage;
    if (sessionRef == "import") return PrintOrigin::Import;
    if (sessionRef.startsWith("pho_")) return PrintOrigin::Photographer; // a delivery
    return sessionRef.startsWith("PB") ? PrintOrigin::Guest : PrintOrigin::Other;
}

// Only the last object is remembered: records with profiles A, A, B, A are parsed three times. The
// test of last_ is needed because an empty object equals the initial object_. A parse that throws
// leaves the old pair unchanged, as object_ is set after it.
std::shared_ptr<const PrinterProfile> RecordedProfiles::read(const QJsonObject &object) {
    if (!last_ || object != object_) {
        last_ = std::make_shared<PrinterProfile>(PrinterProfile::fromJson(object));
        object_ = object;
    }
    return last_;
}

std::optional<PrintJob> PrintJob::fromJson(const QJsonObject &object) {
    RecordedProfiles profiles;
    return fromJson(object, profiles);
}

// An exception and a record without an id or a valid creation time end alike, with nothing.
// recordKey needs both values when there is no recordId.
std::optional<PrintJob> PrintJob::fromJson(const QJsonObject &object, RecordedProfiles &profiles) {
    try {
        const PrintJob job = readJob(object, profiles);
        if (!job.id.isEmpty() && job.createdAt.isValid()) return job;
    } catch (const std::exception &) {
    }
    return {};
}

QJsonObject PrintJob::toJson() const {
    QJsonObject object;
    const RecordWriter write(object);
    visitPlainFields(*this, write);
    write("createdAt", withOffset(createdAt));
    write("finishedAt", withOffset(finishedAt));
    visitOptionalTexts(*this, NullTextWriter(object));
    // These must follow visitOptionalTexts, since they replace what it wrote under the same keys.
    object["recordId"_L1] = recordKey(*this);
    object["photoId"_L1] = photoKey(*this);
    object["printerId"_L1] = effectivePrinterId(*this);
    object["status"_L1] = statusNames[int(status)];
    object["remote"_L1] = remote;
    object["awaitingDispatch"_L1] = awaitingDispatch;
    object["paperAttempted"_L1] = paperAttempted;
    object["submittedProfile"_L1] = submittedProfile ? submittedProfile->toJson() : QJsonValue();
    return object;
}

// Without a recordId the key comes from the id and the creation time in microseconds: id 7 at
// 1700000000123 ms gives "legacy-7-1700000000123000". A change of either would then give another
// key.
QString recordKey(const PrintJob &job) {
    if (!job.recordId.isEmpty()) return job.recordId;
    return "legacy-" + job.id + "-" + QString::number(job.createdAt.toMSecsSinceEpoch() * 1000);
}

// The first usable trait decides. Number 12 in event E1 gives "number:E1:12", so the same number
// in another event is another photo. Imports share one sessionRef, which would make a single photo
// of them all, so they fall through to the record's own key.
QString photoKey(const PrintJob &job) {
    if (const QString id = job.photoId.trimmed(); !id.isEmpty()) return id;
    if (const QString number = job.photoNumber.trimmed(); !number.isEmpty() && number != photoNumberPending)
        return "number:" + job.eventId + ":" + number;
    for (const QString &asset : {job.documentAsset, job.srcAsset, job.inputAsset})
        if (!asset.trimmed().isEmpty()) return "asset:" + asset.trimmed();
    if (const QString session = job.sessionRef.trimmed();
        !session.isEmpty() && originOf(session) != PrintOrigin::Import)
        return "session:" + session + ":" + job.templateName.trimmed();
    return "legacy:" + recordKey(job);
}

QString numberText(const PrintJob &job) {
    if (originOf(job.sessionRef) == PrintOrigin::TestPage) return "测试页";
    return job.photoNumber.isEmpty() ? photoNumberPending : job.photoNumber;
}

QString effectivePrinterId(const PrintJob &job) {
    if (!job.printerId.isEmpty()) return job.printerId;
    if (job.submittedProfile && !job.submittedProfile->printerId.isEmpty()) return job.submittedProfile->printerId;
    return job.printerName.isEmpty() ? "未知打印机" : job.printerName;
}

// A reported count goes before the status: a Done job of 3 copies that reports 2 counts as 2. The
// inner max keeps the upper bound from falling below 0, which clamp requires.
int completedCount(const PrintJob &job) {
    if (job.completedCopies) return std::clamp(*job.completedCopies, 0, std::max(0, job.copies));
    return job.status == PrintJobStatus::Done ? job.copies : 0;
}

bool leavesDoubt(const PrintJob &job) {
    const bool wasPanorama = job.submittedProfile && isPanoramaMode(job.submittedProfile->printMode);
    const bool isBroken = job.status == PrintJobStatus::Error || job.status == PrintJobStatus::Cancelled;
    return wasPanorama && isBroken && job.paperUncertainUnits > 0 && !job.remote;
}

std::optional<PrintJob> repairedAfterRestart(const PrintJob &job, const QDateTime &now) {
    if (job.remote || job.copies <= 0 || job.isOver()) return {};
    PrintJob repaired = job;
    // An assignment that is unknown does not equal false, so an old record without that field is
    // treated as interrupted and not as never sent.
    const bool reachedNoPrinter = job.status == PrintJobStatus::Queued && job.awaitingDispatch &&
                                  job.assignmentConfirmed == false && !job.paperAttempted && completedCount(job) == 0;
    if (reachedNoPrinter) {
        repaired.copies = 0;
        repaired.status = PrintJobStatus::Unprinted;
        repaired.awaitingDispatch = false;
        repaired.outputMessage = "上次尚未提交打印机，已打印 0 张，可手动加印";
        return repaired;
    }
    const QString mode = job.submittedProfile ? job.submittedProfile->printMode : QString();
    const int panels = isPanoramaMode(mode) ? panelsPerPrint(mode) : 0;
    repaired.status = PrintJobStatus::Error;
    if (!repaired.finishedAt.isValid()) repaired.finishedAt = now;
    repaired.outputMessage =
        panels ? "上次全景任务中断，实际出纸需核对；不会自动重新打印" : "上次打印中断，请核对实际出纸，未自动补打";
    // With 3 copies, 1 of them complete, and 2 panels each, 4 units are in doubt. If no driver
    // took the job, the recorded number stays.
    if (panels && job.paperAttempted) repaired.paperUncertainUnits = (job.copies - completedCount(job)) * panels;
    return repaired;
}
