/*
 * Turns upload tasks into JSON and back, builds their keys and ids, and reads the HTTP status out
 * of an error text. The names in the file differ from the fields, such as "stamp" for batch and
 * "sub" for kind, so toJson() and uploadTaskFromJson() must change together. The turn isn't
 * stored: reading sets it from the status.
 */
#include "cloud/uploads/upload_task.h"

#include "base/json.h"

#include <QFileInfo>
#include <QRegularExpression>

// Key "events/B/gif/a.gif" gives "upload_B_gif_a.gif". The id is written but never read back.
QString UploadTask::id() const { return "upload_" + batch + "_" + kind + "_" + key.mid(key.lastIndexOf('/') + 1); }

// Of the path only the file name counts, so the same photo in another folder keeps its key.
QString uploadKey(const BatchId &batch, const QString &kind, const QString &path) {
    return "events/" + batch + "/" + kind + "/" + publishedName(QFileInfo(path).fileName());
}

QJsonObject toJson(const UploadTask &task) {
    const auto orNull = [](const QString &text) { return text.isEmpty() ? QJsonValue() : QJsonValue(text); };
    return {{"id", task.id()},
            {"stamp", task.batch},
            {"sub", task.kind},
            {"localPath", task.path},
            {"ossKey", task.key},
            {"eventId", orNull(task.eventId)},
            {"status", int(task.status)},
            {"progress", task.progress},
            {"retries", task.retries},
            {"error", orNull(task.error)},
            {"pauseReason", orNull(task.pauseReason)},
            {"storeId", orNull(task.storeId)},
            {"fileTime", task.fileTime},
            {"isGone", task.isGone}};
}

std::optional<UploadTask> uploadTaskFromJson(const QJsonObject &object) {
    UploadTask task;
    task.batch = json::text(object, u"stamp");
    task.kind = json::text(object, u"sub");
    task.path = json::text(object, u"localPath");
    task.key = json::text(object, u"ossKey");
    const qint64 status = json::integer(object, u"status", -1);
    // A missing status reads as -1 and fails here. The range must hold before the cast, because
    // UploadList uses the status as an index into its five counts.
    const bool isWhole = isBatchId(task.batch) && !task.path.isEmpty() && task.key.startsWith("events/") &&
                         status >= 0 && status <= qint64(UploadStatus::Paused);
    if (!isWhole) return {};
    task.status = UploadStatus(status);
    task.eventId = json::text(object, u"eventId");
    task.storeId = json::text(object, u"storeId");
    task.progress = json::number(object, u"progress");
    // Clamped before the cast, so 5000 becomes 1000 and -3 becomes 0.
    task.retries = int(std::clamp<qint64>(json::integer(object, u"retries"), 0, 1000));
    task.error = json::text(object, u"error");
    task.pauseReason = json::text(object, u"pauseReason");
    task.fileTime = json::integer(object, u"fileTime");
    task.isGone = json::flag(object, u"isGone");
    if (task.status == UploadStatus::Failed) task.turn = UploadTurn::Last;
    return task;
}

int statusInError(const QString &error) {
    // Only a number right after one of these words counts: "HTTP 403" gives 403, while a 404
    // within a file name gives 0, since an empty capture converts to 0.
    static const QRegularExpression status("(?:OssException|失败|HTTP)\\s*\\(?([1-5][0-9]{2})\\)?");
    return status.match(error).captured(1).toInt();
}

bool isRefusal(int status) { return status == 401 || status == 402 || status == 403 || status == 413; }
