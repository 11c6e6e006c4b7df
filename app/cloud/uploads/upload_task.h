#pragma once

#include "photos/photo_names.h"

#include <QJsonObject>
#include <memory>

enum class UploadStatus { Pending, Uploading, Success, Failed, Paused }; // stored as its number

// Guests at the booth wait for no season of old photos, and nobody for those that have failed for good.
enum class UploadTurn { First, Usual, Last };

// One photo on its way to the cloud album. It has a place in the storage of its own, so it lies there once, however
// often it is sent.
struct UploadTask {
    BatchId batch;
    QString kind; // as in photoKindKey()
    QString path;
    QString key; // "events/BATCH/KIND/NAME": its place in the storage
    QString eventId;
    QString storeId; // whose album it belongs to; empty until somebody knows
    UploadStatus status = UploadStatus::Pending;
    double progress = 0; // 1 only when the storage has it
    int retries = 0;
    QString error;
    QString pauseReason;
    qint64 fileTime = 0; // when the file was written that the storage has, in ms; 0: unknown
    bool isGone = false; // the booth has removed the photo or keeps it to itself, so nothing is left to send
    UploadTurn turn = UploadTurn::Usual; // for this run

    bool isInStorage() const { return progress == 1 || fileTime > 0; } // it, or an earlier state of its file
    bool isSettled() const { return status != UploadStatus::Pending && status != UploadStatus::Uploading; }
    QString id() const; // in files
};
using UploadTaskRef = std::shared_ptr<const UploadTask>; // never changes; a later state is another one

// Why a task is paused.
namespace pause_reason {
inline const QString permission = QStringLiteral("permission"), accountChanged = QStringLiteral("accountChanged"),
                     eventMissing = QStringLiteral("activityMissing"), eventDeleted = QStringLiteral("deleted");
}

QString uploadKey(const BatchId &batch, const QString &kind, const QString &path);

QJsonObject toJson(const UploadTask &task);
std::optional<UploadTask> uploadTaskFromJson(const QJsonObject &object);

inline const QString eventDeletedError = QStringLiteral("活动已删除，已停止补传");
// These two go before the path.
inline const QString missingFileError = QStringLiteral("本地文件不存在: "),
                     missingDiskError = QStringLiteral("照片所在磁盘未连接: ");

int statusInError(const QString &error); // the HTTP status, or 0
bool isRefusal(int status);              // the same photo would be refused again
