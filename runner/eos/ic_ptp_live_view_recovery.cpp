/*
 * Starts the preview without being asked and restarts it after a failure. failPreview ends live
 * view and leads to schedulePreviewRecovery, which arms recoveryTimer_; recoverPreview frees the
 * camera, calls startLiveView and schedules another run if that fails. Each request and each
 * cancellation raises recoveryRun_, so a run that finds another number than its own gives up.
 */
#include "runner/eos/ic_ptp_live_view.h"

#include <QScopeGuard>
#include <algorithm>

// The live picture comes by itself, and comes back by itself.

// The first camera that is found shows its picture without being asked.
void ICPtpLiveView::primePreview(const QString &uid) {
    if (primingIn_ == generation() || connection_) return;
    primingIn_ = generation();
    async::detach(this, prime(uid), [](const Problem &) {});
}

QCoro::Task<> ICPtpLiveView::prime(QString uid) {
    const quint64 epoch = generation();
    const auto end = qScopeGuard([this, epoch] {
        if (primingIn_ == epoch) primingIn_.reset();
    });
    const QString id = deviceId(uid);
    QString failure;
    try {
        co_await connectCamera(id);
        if (generation() == epoch) co_await startLiveView();
    } catch (const std::exception &error) {
        failure = error.what();
    }
    if (!failure.isEmpty() && generation() == epoch) send("iccPreviewFailed", {{"message", failure}});
}

// On the PTP queue.
void ICPtpLiveView::failPreview(const QString &reason) {
    liveViewActive_ = false;
    // liveViewActive_ falls at once and so stops queued pulls. The rest is done on this object's
    // thread, and only if no stop, restart or new session came first.
    const auto recover = [this, reason, epoch = operationEpoch_.value_or(generation()),
                          revision = previewRevision_.load()] {
        if (generation() != epoch || previewRevision_ != revision) return;
        latestFrame_.reset();
        writeDiag("CAM_RECOVERY preview_failure_in_place reason=" + reason);
        schedulePreviewRecovery(reason);
    };
    QMetaObject::invokeMethod(this, recover, Qt::QueuedConnection);
}

void ICPtpLiveView::schedulePreviewRecovery(const QString &reason) {
    if (closingSession_ || recoveringSession_ || isAbsent() || !connection_) return;
    ++recoveryRun_;
    ++recoveryAttempts_;
    recoveryReason_ = reason;
    // The wait grows by 0.35 s per attempt: 0.35 s, 0.7 s, 1.05 s. The sixth would take 2.1 s and
    // is held at 2 s. A restored preview or a cancellation starts again from the bottom.
    recoveryTimer_.start(paced(std::min(2.0, 0.35 * recoveryAttempts_)));
}

void ICPtpLiveView::cancelPreviewRecovery() {
    ++recoveryRun_;
    recoveryTimer_.stop();
    recoveryAttempts_ = 0;
}

// A camera that got stuck in the middle of something may still hold a button down.
void ICPtpLiveView::releaseShutter() {
    session_.focus = {};
    sendPTP(0x9129, {2}, 2);
    sendPTP(0x9129, {1}, 2);
    pumpEosEvents(1);
    liftQuarantine();
}

QCoro::Task<> ICPtpLiveView::recoverPreview(QString reason, quint64 run) {
    const auto isWanted = [this, run] {
        return recoveryRun_ == run && !closingSession_ && !recoveringSession_ && !isAbsent() && connection_;
    };
    if (!isWanted()) co_return;
    if (captureActive_) {
        // A capture is not disturbed. Scheduling raises recoveryRun_, so this run is over and a
        // later one looks again.
        schedulePreviewRecovery("waiting_for_capture");
        co_return;
    }
    ++previewRevision_; // a start that still runs gives way
    previewTask_.reset();
    liveViewActive_ = false;
    if (gate_->quarantined()) {
        // This has to come before releaseShutter, whose commands a gate in quarantine would turn
        // away.
        gate_->reset();
        writeDiag("CAM_RECOVERY gate_reset_in_place");
    }
    co_await tryOnPtpQueue([this] {
        failedPulls_ = emptyPulls_ = 0;
        releaseShutter();
    });
    // The wait for the queue gave time for a stop, a lost camera or a newer run, so the conditions
    // are checked again.
    if (!isWanted()) co_return;

    QString failure;
    try {
        co_await startLiveView();
    } catch (const std::exception &error) {
        failure = error.what();
    }
    if (failure.isEmpty()) {
        recoveryAttempts_ = 0;
        writeDiag("CAM_RECOVERY preview_restored reason=" + reason);
    } else if (isWanted()) {
        writeDiag("CAM_RECOVERY preview_retry_failed error=" + failure);
        schedulePreviewRecovery("retry: " + failure);
    }
}
