/*
 * Holds the rules by which a shot moves from status to status, and turns its task into JSON and
 * back. The order of the enum carries meaning here: names are looked up by it and lanes are cut
 * out of it. A task has one `status`, the last one entered, but each lane goes on by itself, so
 * laneStatus finds a lane's own position from the history, and mayEnter checks a step against
 * that. Reading JSON skips damaged details and refuses only a task without a known status or its
 * ids.
 */
#include "photos/capture_task.h"

#include "base/json.h"
#include "base/stored_record.h"

#include <QDateTime>
#include <chrono>

namespace {

using Status = CaptureTaskStatus;

struct StatusNames {
    const char *key, *name;
};
// Must stay in the order of CaptureTaskStatus, as its numbers are the indexes in both directions:
// DownloadVerified is 2, and names[2] is "download_verified".
constexpr StatusNames names[] = {
    {"capture_requested", "captureRequested"},
    {"captured", "captured"},
    {"download_verified", "downloadVerified"},
    {"beauty_processed", "beautyProcessed"},
    {"composed", "composed"},
    {"print_submitted", "printSubmitted"},
    {"print_completed", "printCompleted"},
    {"print_failed", "printFailed"},
    {"upload_pending", "uploadPending"},
    {"upload_partial", "uploadPartial"},
    {"upload_completed", "uploadCompleted"},
    {"upload_failed", "uploadFailed"},
};

// Local time with six digits, of which the last three are left out when they are 0.
QString toText(Microseconds time) {
    // A time that ends in 123456 microseconds has the rest 456 and is written as ".123456"; a rest
    // of 7 becomes "007", so that toTime finds three digits again.
    const qint64 rest = time % 1000;
    return QDateTime::fromMSecsSinceEpoch(time / 1000).toString("yyyy-MM-ddTHH:mm:ss.zzz") +
           (rest ? QString::number(rest).rightJustified(3, '0') : QString());
}

Microseconds toTime(const QJsonValue &value, Microseconds fallback) {
    const QString text = value.toString();
    // The date, time and milliseconds take 23 characters, which is all that Qt is given here; the
    // three digits behind them are read apart. Anything but three characters there, or no number,
    // counts as 0 microseconds.
    const QDateTime time = QDateTime::fromString(text.first(std::min<qsizetype>(text.size(), 23)), Qt::ISODateWithMs);
    if (!time.isValid()) return fallback;
    const QString rest = text.mid(23, 3);
    const int microseconds = rest.size() == 3 ? rest.toInt() : 0;
    return time.toMSecsSinceEpoch() * 1000 + std::clamp(microseconds, 0, 999);
}

QJsonValue keyOrNull(std::optional<Status> status) {
    return status ? QJsonValue(captureTaskStatusKey(*status)) : QJsonValue();
}

// One list of fields for both directions: with a const state the visitor writes, otherwise it
// reads. A field added here is thus both saved and loaded.
template <class State, class Visitor>
void visitState(State &state, Visitor &&visit) {
    visit("filePath", state.filePath);
    visit("fileLength", state.fileLength);
    visit("checksum", state.checksum);
    visit("retries", state.retries);
    visit("lastError", state.lastError);
    visit("successCount", state.successCount);
    visit("totalCount", state.totalCount);
}

template <class Task, class Visitor>
void visitNames(Task &task, Visitor &&visit) {
    visit("taskId", task.taskId);
    visit("eventId", task.eventId);
    visit("shotId", task.shotId);
    visit("requestId", task.requestId);
    visit("deviceKey", task.deviceKey);
}

QJsonObject toJson(const CaptureTask::State &state) {
    QJsonObject object{{"enteredAt", toText(state.enteredAt)}};
    visitState(state, RecordWriter(object));
    return object;
}

CaptureTask::State stateFromJson(const QJsonObject &object, Microseconds now) {
    CaptureTask::State state{toTime(object["enteredAt"], now)};
    visitState(state, RecordReader(object, RecordReader::Forgiving));
    return state;
}

QJsonObject toJson(const CaptureTask::Transition &step) {
    QJsonObject object{
        {"from", captureTaskStatusKey(step.from)}, {"to", captureTaskStatusKey(step.to)}, {"at", toText(step.at)}};
    const RecordWriter write(object);
    write("error", step.error);
    return object;
}

} // namespace

QString captureTaskStatusKey(CaptureTaskStatus status) { return names[int(status)].key; }
QString captureTaskStatusText(CaptureTaskStatus status) {
    return QStringLiteral("CaptureTaskStatus.") + names[int(status)].name;
}

std::optional<CaptureTaskStatus> captureTaskStatusFromKey(const QString &key) {
    for (int i = 0; i < int(std::size(names)); ++i)
        if (key == names[i].key) return Status(i);
    return {};
}

CaptureTaskLane laneOf(CaptureTaskStatus status) {
    // Works by the order of the enum: main statuses first, then print, then upload. A new status
    // has to be put among those of its lane.
    if (status >= Status::UploadPending) return CaptureTaskLane::Upload;
    return status >= Status::PrintSubmitted ? CaptureTaskLane::Print : CaptureTaskLane::Main;
}

bool isTransitionAllowed(CaptureTaskStatus from, CaptureTaskStatus to) {
    // A failed print or upload may be tried again. PrintCompleted and UploadCompleted have no
    // entry, so value() gives an empty list and nothing can follow them.
    static const QMap<Status, QList<Status>> allowed{
        {Status::CaptureRequested, {Status::Captured}},
        {Status::Captured, {Status::DownloadVerified}},
        {Status::DownloadVerified, {Status::BeautyProcessed}},
        {Status::BeautyProcessed, {Status::Composed}},
        {Status::Composed, {Status::PrintSubmitted, Status::UploadPending}},
        {Status::PrintSubmitted, {Status::PrintCompleted, Status::PrintFailed}},
        {Status::PrintFailed, {Status::PrintSubmitted}},
        {Status::UploadPending, {Status::UploadPartial, Status::UploadCompleted, Status::UploadFailed}},
        {Status::UploadPartial, {Status::UploadCompleted, Status::UploadFailed}},
        {Status::UploadFailed, {Status::UploadPending}},
    };
    return allowed.value(from).contains(to);
}

Microseconds nowInMicroseconds() {
    using namespace std::chrono;
    return duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
}

std::optional<CaptureTaskStatus> CaptureTask::laneStatus(CaptureTaskLane lane) const {
    // The newest step into the lane decides, whatever happened in other lanes since. After
    // Composed, PrintSubmitted and UploadPending, the main lane is still at Composed and the print
    // lane at PrintSubmitted.
    for (auto step = history.crbegin(); step != history.crend(); ++step)
        if (laneOf(step->to) == lane) return step->to;
    if (laneOf(status) == lane) return status;
    std::optional<Status> latest;
    // Without a helpful history, the state entered last wins. The map runs in the order of the
    // enum, so with equal times `>=` takes the later status.
    for (auto state = states.begin(); state != states.end(); ++state)
        if (laneOf(state.key()) == lane && (!latest || state->enteredAt >= states[*latest].enteredAt))
            latest = state.key();
    return latest;
}

CaptureTaskStatus CaptureTask::mainStatus() const {
    return laneStatus(CaptureTaskLane::Main).value_or(Status::CaptureRequested);
}

bool CaptureTask::mayEnter(CaptureTaskStatus target) const {
    // A lane that hasn't been entered yet is judged from the main status: PrintSubmitted is
    // allowed from Composed, but not from BeautyProcessed. Once the lane has begun, the main
    // status no longer matters.
    const Status main = mainStatus();
    const auto current = laneStatus(laneOf(target));
    if (!current && target == Status::UploadPending && main == Status::BeautyProcessed)
        return true; // an upload may start before the print is composed
    return isTransitionAllowed(current.value_or(main), target);
}

// The processing, upload and print statuses are worked out anew at each writing;
// captureTaskFromJson doesn't read them back. A lane not entered yet is written as null.
QJsonObject toJson(const CaptureTask &task) {
    QJsonArray history;
    for (const CaptureTask::Transition &step : task.history)
        history << toJson(step);
    QJsonObject states;
    for (auto state = task.states.begin(); state != task.states.end(); ++state)
        states[captureTaskStatusKey(state.key())] = toJson(*state);
    QJsonObject object{{"status", captureTaskStatusKey(task.status)},
                       // These three are for readers outside.
                       {"processingStatus", captureTaskStatusKey(task.mainStatus())},
                       {"uploadStatus", keyOrNull(task.laneStatus(CaptureTaskLane::Upload))},
                       {"printStatus", keyOrNull(task.laneStatus(CaptureTaskLane::Print))},
                       {"createdAt", toText(task.createdAt)},
                       {"updatedAt", toText(task.updatedAt)},
                       {"history", history},
                       {"states", states}};
    visitNames(task, RecordWriter(object));
    return object;
}

std::optional<CaptureTask> captureTaskFromJson(const QJsonObject &object) {
    const auto status = captureTaskStatusFromKey(json::text(object, u"status"));
    if (!status || !object["taskId"].isString() || !object["eventId"].isString() || !object["shotId"].isString())
        return {};
    // One moment stands in for all unreadable times of this task, except that a missing
    // `updatedAt` takes over `createdAt`.
    const Microseconds now = nowInMicroseconds();
    CaptureTask task;
    visitNames(task, RecordReader(object, RecordReader::Forgiving));
    task.status = *status;
    task.createdAt = toTime(object["createdAt"], now);
    task.updatedAt = toTime(object["updatedAt"], task.createdAt);
    for (const QJsonValue &value : json::array(object, u"history")) {
        const auto from = captureTaskStatusFromKey(value["from"].toString());
        const auto to = captureTaskStatusFromKey(value["to"].toString());
        // A step with an unknown status is left out, but the task stays; laneStatus then goes by
        // the steps that remain.
        if (!from || !to) continue;
        task.history << CaptureTask::Transition{*from, *to, toTime(value["at"], now)};
        if (value["error"].isString()) task.history.last().error = value["error"].toString();
    }
    const QJsonObject states = json::object(object, u"states");
    for (auto state = states.begin(); state != states.end(); ++state)
        if (const auto key = captureTaskStatusFromKey(state.key()); key && state->isObject())
            task.states[*key] = stateFromJson(state->toObject(), now);
    return task;
}
