/*
 * Carries the state of a batch's uploads over to the shots that it came from. Three signals of the
 * queue each hand a mark() for the batch to marks_. mark() reads the tasks when it runs and not
 * when the signal came, boils them down to one status and moves the matching shots there.
 */
#include "cloud/uploads/upload_marks.h"

using Status = CaptureTaskStatus;

UploadMarks::UploadMarks(CloudUpload &uploads, CaptureTaskStore &shots) : uploads_(uploads), shots_(shots) {
    const auto follow = [this](const BatchId &batch) {
        const auto inTurn = [this, batch] { return mark(batch); };
        async::detach(this, marks_.run(inTurn), [batch](const Problem &problem) {
            qWarning().noquote() << "[CloudUpload] ⚠️ 照片级上传状态同步失败(" + batch + "):"
                                 << problem.logged();
        });
    };
    connect(&uploads, &CloudUpload::queued, this, follow);
    connect(&uploads, &CloudUpload::attempted, this, follow);
    connect(&uploads, &CloudUpload::leftOut, this, follow);
}

QCoro::Task<> UploadMarks::mark(BatchId batch) {
    co_await shots_.ensureLoaded();
    const QList<UploadTaskRef> photos = uploads_.tasksOf(batch);
    // Without tasks, done and all would both be 0 and the batch would pass for completed; first()
    // below needs one as well.
    if (photos.isEmpty()) co_return;
    const auto count = [&photos](auto... status) {
        return std::count_if(photos.begin(), photos.end(),
                             [=](const UploadTaskRef &photo) { return ((photo->status == status) || ...); });
    };
    const qint64 all = photos.size(), done = count(UploadStatus::Success);
    const qint64 failed = count(UploadStatus::Failed, UploadStatus::Paused);
    // The order matters. Of 4 photos, 4 done are completed, 4 failed or paused are failed, 1 done
    // and 3 failed are partial, and 3 failed with 1 still waiting are pending.
    const Status target = done == all     ? Status::UploadCompleted
                          : failed == all ? Status::UploadFailed
                          : done > 0      ? Status::UploadPartial
                                          : Status::UploadPending;

    QStringList shots;
    for (const CaptureTask &shot : shots_.tasksOfEvent(photos.first()->eventId)) {
        if (!shot.shotId.startsWith(batch + "_shot") || !shots_.isProcessedForUpload(shot.taskId)) continue;
        const auto reached = shot.laneStatus(CaptureTaskLane::Upload);
        const bool isRetry = reached == Status::UploadFailed;
        // A shot without an upload status, or with a failed one, goes through pending first, and
        // the failed one is marked as a retry.
        if ((!reached || isRetry) && shot.mayEnter(Status::UploadPending)) {
            const CaptureTaskStep step{.isRetry = isRetry};
            co_await shots_.transitionTask(shot.taskId, Status::UploadPending, step);
        }
        // Looked up anew, since the step above may have moved the shot. One that already stands at
        // the target is kept, so that a partial batch gets its new numbers below, such as 2 of 5
        // after 1 of 5.
        const CaptureTask *now = shots_.find(shot.taskId);
        if (now && (now->laneStatus(CaptureTaskLane::Upload) == target || now->mayEnter(target))) shots << shot.taskId;
    }
    const auto error = target == Status::UploadFailed
                           ? std::optional(QStringLiteral("上传全部失败（%1/%2）").arg(failed).arg(all))
                           : std::nullopt;
    co_await shots_.transitionTasks(shots, target, error);
    if (target == Status::UploadPartial) co_await shots_.recordUploadCounts(shots, done, all);
}
