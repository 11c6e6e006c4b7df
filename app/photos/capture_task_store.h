#pragma once

#include "base/chain.h"
#include "base/ledger_file.h"
#include "photos/capture_task.h"

#include <QSet>

// What is known about a step when it is taken.
struct CaptureTaskStep {
    std::optional<QString> filePath = {};
    std::optional<qint64> fileLength = {};
    bool isRetry = false;
    std::optional<QString> error = {};
};

// The booth's memory of every shot and how far it has come; session, printing and uploads move the same tasks along.
// A step out of order is refused and logged, never thrown. Keeps the last 500 tasks.
class CaptureTaskStore {
public:
    explicit CaptureTaskStore(const QString &dataFolder);
    ~CaptureTaskStore();
    Q_DISABLE_COPY(CaptureTaskStore)

    using Step = CaptureTaskStep;

    QCoro::Task<> ensureLoaded();

    // The task of this shot; the same one if it is registered again.
    QCoro::Task<CaptureTask> registerTask(std::optional<QString> deviceKey, QString eventId, QString shotId);

    // False: refused, and nothing changed.
    QCoro::Task<bool> transitionTask(QString taskId, CaptureTaskStatus target, Step step = {});
    // Goes all the steps up to the target, which must lie on the main lane.
    QCoro::Task<bool> advanceTask(QString taskId, CaptureTaskStatus target, Step step = {});

    // For the tasks of one print or one batch; one that is refused never stops the others.
    QCoro::Task<> transitionTasks(QStringList taskIds, CaptureTaskStatus target, std::optional<QString> error = {});
    QCoro::Task<> completeChainTasks(QStringList taskIds, Step step = {});
    QCoro::Task<> recordUploadCounts(QStringList taskIds, qint64 successCount, qint64 totalCount);

    // These read what is loaded.
    QList<CaptureTask> tasksOfEvent(const QString &eventId) const;
    const CaptureTask *find(const QString &taskId) const;
    bool isProcessedForUpload(const QString &taskId) const;

private:
    QCoro::Task<> load();
    QCoro::Task<> persist(const QString &changedTask);
    QCoro::Task<> persistNow();
    CaptureTask *findToChange(const QString &taskId);
    void evictOldest();

    QString path_;
    LedgerFile<QList<CaptureTask>> ledger_; // used by one worker at a time
    async::Chain saves_;
    std::optional<async::Shared<void>> loading_;
    QList<CaptureTask> tasks_; // in the order of their registration
    QSet<QString> unsaved_;    // changed or removed since the last save that succeeded
};
