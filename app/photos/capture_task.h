#pragma once

#include <QJsonObject>
#include <QMap>
#include <optional>

// The road of one shot, from the shutter to the print and the cloud. Printing and uploading are lanes of their own
// beside the main one.
enum class CaptureTaskStatus {
    CaptureRequested,
    Captured,
    DownloadVerified,
    BeautyProcessed,
    Composed,
    PrintSubmitted,
    PrintCompleted,
    PrintFailed,
    UploadPending,
    UploadPartial,
    UploadCompleted,
    UploadFailed,
};
enum class CaptureTaskLane { Main, Print, Upload };

QString captureTaskStatusKey(CaptureTaskStatus status);  // "download_verified": in files
QString captureTaskStatusText(CaptureTaskStatus status); // "CaptureTaskStatus.downloadVerified": in the log
std::optional<CaptureTaskStatus> captureTaskStatusFromKey(const QString &key);
CaptureTaskLane laneOf(CaptureTaskStatus status);
bool isTransitionAllowed(CaptureTaskStatus from, CaptureTaskStatus to);

using Microseconds = qint64; // since the epoch
Microseconds nowInMicroseconds();

// One shot of an event and how far it has come.
struct CaptureTask {
    struct Transition {
        CaptureTaskStatus from, to;
        Microseconds at = 0;
        std::optional<QString> error = {};
        bool operator==(const Transition &) const = default;
    };
    struct State { // of a status that the task has entered
        Microseconds enteredAt = 0;
        std::optional<QString> filePath = {};
        qint64 fileLength = 0;
        std::optional<QString> checksum = {};
        qint64 retries = 0;
        std::optional<QString> lastError = {};
        std::optional<qint64> successCount = {}, totalCount = {}; // only of a partial upload
        bool operator==(const State &) const = default;
    };

    QString taskId, eventId, shotId;
    std::optional<QString> requestId, deviceKey;
    CaptureTaskStatus status = CaptureTaskStatus::CaptureRequested;
    Microseconds createdAt = 0, updatedAt = 0;
    QList<Transition> history; // oldest first
    QMap<CaptureTaskStatus, State> states;

    bool operator==(const CaptureTask &) const = default;

    std::optional<CaptureTaskStatus> laneStatus(CaptureTaskLane lane) const;
    CaptureTaskStatus mainStatus() const;

    // Whether the task may go there now.
    bool mayEnter(CaptureTaskStatus target) const;
};

QJsonObject toJson(const CaptureTask &task);
std::optional<CaptureTask> captureTaskFromJson(const QJsonObject &object);
