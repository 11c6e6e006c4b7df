/*
 * Ends a camera session step by step: waiting photos are fetched, the remote mode is left, the
 * device session is closed, and then the local state is dropped. The close request is kept in
 * closing_, so a failed or unanswered one is remembered and asked for again. closingSession_ keeps
 * a second ending out while one runs. The waits let other code run, so the camera or the
 * generation is compared afterwards with what was held before. A session stuck behind a
 * quarantined gate is instead mended by entering the remote mode again.
 */
#include "runner/eos/ic_ptp_live_view.h"

#include <QScopeGuard>
#include <algorithm>

// Leaving a camera so that it can be used by hand or by another program, and mending a session that got stuck.

using namespace std::chrono_literals;

// The callback shares ownership of the Closing, so an answer that comes after the caller stopped
// waiting still has somewhere to be written.
std::shared_ptr<ICPtpLiveView::Closing> ICPtpLiveView::requestClose(const PtpCamera &device) {
    const auto closing = std::make_shared<Closing>();
    device->closeSession([closing](const QString &error) {
        // The error goes in first, because answered is what awaitClose looks for before the error
        // is read.
        closing->error = error;
        closing->answered = true;
    });
    return closing;
}

// Without an answer in time it counts as failed, though it may still succeed.
QCoro::Task<> ICPtpLiveView::awaitClose(std::shared_ptr<Closing> closing) {
    const quint64 epoch = generation();
    const double deadline = uptime() + patience(8);
    // A changed generation ends the wait early and leaves the same error as a timeout.
    // closeDeviceSession tells them apart by checking the generation first.
    while (!closing->answered && uptime() < deadline && generation() == epoch) {
        const auto moment = 10ms;
        co_await QCoro::sleepFor(moment);
    }
    if (!closing->answered) closing->error = "相机会话关闭未完成，仍保持隔离，请稍后重试或重接相机";
}

// On failure closing_ stays set, which makes the next connectOnce go through releaseCamera before
// it connects.
QCoro::Task<> ICPtpLiveView::closeDeviceSession(PtpCamera device, quint64 epoch) {
    // A request with an empty error is used again: it is still pending, or its late success has
    // replaced the timeout text with an empty string. One that holds an error is sent anew.
    if (!closing_ || !closing_->error.isEmpty()) closing_ = requestClose(device);
    sessionReady_.remove(device->uuid()); // even if the confirmation never comes
    co_await awaitClose(closing_);
    // Must come before closing_ is read again, since invalidateSession may have emptied it during
    // the wait.
    if (generation() != epoch) throw ICCancelled();
    if (!closing_->error.isEmpty()) throw ICPtpError(12, closing_->error);
    closing_.reset();
    writeDiag("CAM_SESSION close_complete model=" + device->name());
}

// Raising the number is what stops a running attempt: connectOnce and waitForSession compare their
// own copy with it and throw ICCancelled.
void ICPtpLiveView::cancelConnecting() {
    ++connectAttempt_;
    connectTask_.reset();
    connectTaskDevice_.clear();
}

// Clears the local state without sending the camera a command. keepConnecting spares the running
// connection attempt and closing_, which is needed when connectOnce itself is releasing the
// previous camera.
void ICPtpLiveView::invalidateSession(bool notify, bool keepConnecting) {
    gate_->reset();
    ++previewRevision_;
    if (!keepConnecting) {
        cancelConnecting();
        closing_.reset();
    }
    previewTask_.reset();
    cancelPreviewRecovery();
    liveViewActive_ = false;
    keepAliveTimer_.stop();
    stopEventPolling();
    ptpCamera_.reset();
    connection_.reset();
    connectedAt_.reset();
    latestFrame_.reset();
    firstFramePending_ = true;
    // session_ is cleared on the queue because queued work such as leaveRemoteMode reads it.
    ptpQueue_.post([this] {
        session_ = {};
        loggedEmptyFrames_ = 0;
    });
    if (notify) send("iccDeviceDisconnected");
}

QCoro::Task<> ICPtpLiveView::disconnectCamera() {
    // While an ending runs, releaseCamera will refuse this call, so a connection that waits for
    // that ending is not cancelled for nothing.
    if (!closingSession_) cancelConnecting();
    co_await releaseCamera();
}

// With no camera held, the device steps are skipped, but the local state is still cleared and
// iccDeviceDisconnected sent.
QCoro::Task<> ICPtpLiveView::releaseCamera() {
    if (closingSession_) throw ICPtpError(12, "相机会话正在关闭");
    closingSession_ = true;
    const auto end = qScopeGuard([this] { closingSession_ = false; });
    liftQuarantine();
    stopLiveView();
    keepAliveTimer_.stop();
    stopEventPolling();
    connectedAt_.reset();
    const PtpCamera device = ptpCamera_;
    co_await fetchOwedPhotos();
    if (ptpCamera_ != device) co_return; // whoever ended the session has told it
    // Taken after fetchOwedPhotos, which can reset the gate, so that the checks below compare with
    // the state it leaves.
    const quint64 epoch = generation();
    if (device) {
        co_await tryOnPtpQueue([this] { leaveRemoteMode(); });
        if (generation() == epoch) co_await closeDeviceSession(device, epoch);
    }
    if (generation() != epoch) co_return;
    invalidateSession(true, true);
    frameCount_ = 0;
    ICCameraLog::console("📷 [ICPtp] 已断开");
}

// Another camera is wanted, maybe because this one hangs.
QCoro::Task<> ICPtpLiveView::releaseForAnother() {
    try {
        co_await releaseCamera();
        co_return;
    } catch (const std::exception &error) {
        writeDiag(QString("CAM_SESSION close_unconfirmed error=") + error.what());
    }
    // invalidateSession keeps closing_ when it keeps the connection attempt, so the failed request
    // is dropped here. Otherwise the next connectOnce would try to release again.
    closing_.reset();
    invalidateSession(true, true);
}

// Before a camera is left. One that hangs must be freed all the same, so no answer may take long.
QCoro::Task<> ICPtpLiveView::fetchOwedPhotos() {
    const PtpCamera device = ptpCamera_;
    const auto fetch = [this] {
        // The limit holds for this fetch alone; the guard lifts it even if the fetch throws.
        longestAnswer_ = 5;
        const auto end = qScopeGuard([this] { longestAnswer_.reset(); });
        if (session_.owed) session_.owed->retryAt = 0;
        rescueOwedPhotos();
    };
    co_await tryOnPtpQueue(fetch);
    // The fetch itself may have run into quarantine, which would stand in the way of the cleanup
    // commands that follow.
    if (ptpCamera_ == device) liftQuarantine();
}

// An end needs commands too, and a camera that missed one answer may well give the next.
void ICPtpLiveView::liftQuarantine() {
    if (gate_->quarantined()) gate_->reset();
}

// The replies are logged and not checked, so a refused step does not keep the next from being
// tried. The time limits add up to 0.5 + 5 × 3 = 15.5 s.
void ICPtpLiveView::leaveRemoteMode() {
    const auto code = [](const Reply &reply) { return QString::number(reply.code, 16).toUpper(); };
    const QString frame = code(sendPTP(0x9153, {0x00100000}, 0.5));
    const QString mode = code(writeProperty(0xD1B1, 0, 3));
    const QString output = code(writeProperty(0xD1B0, 0, 3));
    restoreDestination(3);
    const QString remote = code(sendPTP(0x9114, {0}, 3));
    const QString events = code(sendPTP(0x9115, {0}, 3));
    writeDiag(QString("CAM_SESSION cleanup frame=%1 mode=%2 output=%3 remote=%4 events=%5")
                  .arg(frame, mode, output, remote, events));
}

void ICPtpLiveView::restoreDestination(double timeout) {
    if (!session_.camera) return;
    const auto original = originalDestinations_.find(session_.camera->uuid());
    // The original value is forgotten once the camera has accepted it. After a failed write it
    // stays for the next ending to try.
    if (original != originalDestinations_.end() && writeProperty(0xD11C, *original, timeout).ok())
        originalDestinations_.erase(original);
}

// Gives true when the closes went through without an exception and the generation held. Unlike
// releaseCamera it also resets the body and closes the sessions of the other listed cameras.
QCoro::Task<bool> ICPtpLiveView::resetCameraBeforeExit() {
    if (closingSession_) co_return false;
    closingSession_ = true;
    const auto end = qScopeGuard([this] { closingSession_ = false; });
    cancelConnecting();
    stopLiveView();
    stopEventPolling();
    keepAliveTimer_.stop();
    liftQuarantine();
    co_await fetchOwedPhotos();
    const quint64 epoch = generation();
    const PtpCamera device = ptpCamera_;
    co_await tryOnPtpQueue([this] { resetBody(); });
    try {
        if (device) co_await closeDeviceSession(device, epoch);
        // closeDeviceSession has already taken its own camera out of sessionReady_, so that one is
        // not closed twice here.
        co_await closeOtherSessions();
    } catch (const std::exception &error) {
        writeDiag(QString("CAM_SESSION close_unconfirmed error=") + error.what());
        co_return false;
    }
    if (generation() != epoch) co_return false;
    invalidateSession(true);
    co_return true;
}

// Of cameras that were only seen, and opened to be ready. One that still opens is closed behind that.
QCoro::Task<> ICPtpLiveView::closeOtherSessions() {
    // A copy, because cameras_ may change during the waits in the loop.
    const QList<Listed> cameras = cameras_;
    for (const Listed &camera : cameras)
        if (sessionReady_.remove(camera.uid) || sessionOpening_.remove(camera.uid)) {
            const auto closing = requestClose(camera.device);
            // The result is not looked at: after a failed or unanswered close the next camera
            // still gets its turn.
            co_await awaitClose(closing);
        }
}

void ICPtpLiveView::resetBody() {
    if (!session_.camera) return;
    ICCameraLog::console("📷 [ICPtp] 退出前复位相机...");
    // A short probe first. A camera that hangs costs 1 s here instead of the 5 × 2 = 10 s that the
    // steps below could take.
    if (!sendPTP(0x1001, {}, 1).ok()) return ICCameraLog::console("📷 [ICPtp] 相机无响应 → 跳过复位命令，仅关会话");
    sendPTP(0x9129, {2}, 2);
    writeProperty(0xD1B1, 0, 2);
    restoreDestination(2);
    sendPTP(0x9114, {0}, 2);
    sendPTP(0x9115, {0}, 2);
    ICCameraLog::console("📷 [ICPtp] 相机复位完成");
}

// A command reached the camera and was never answered. Shakes hands again without closing the session.
QCoro::Task<> ICPtpLiveView::recoverQuarantinedSessionInPlace(Listed camera, quint64 attempt) {
    const auto requireCamera = [this, camera, attempt] {
        if (connectAttempt_ != attempt || isAbsent() || !isListed(camera.uid, camera.device)) throw ICCancelled();
    };
    requireCamera();
    recoveringSession_ = true;
    const auto end = qScopeGuard([this] { recoveringSession_ = false; });
    ++previewRevision_;
    previewTask_.reset();
    cancelPreviewRecovery();
    liveViewActive_ = false;
    latestFrame_.reset();
    stopEventPolling();
    send("iccConnectionStage", {{"stage", "recovering"}, {"deviceId", deviceId(camera.uid)}});
    writeDiag("CAM_RECOVERY in_place_begin device=" + camera.uid);
    // The gate must be open again before the two queued steps below can send their commands.
    gate_->reset();

    co_await tryOnPtpQueue([this] { releaseShutter(); });
    requireCamera();
    co_await onPtpQueue([this] { enterRemoteMode(8); });
    requireCamera();

    // The connection is recorded after the remote mode was accepted, so a failed recovery does not
    // pass for a connected camera.
    ptpCamera_ = camera.device;
    connection_ = Connection{camera.uid, camera.device->name(), camera.device->productId(), camera.device};
    connectedAt_ = uptime();
    startKeepAlive();
    writeDiag("CAM_RECOVERY in_place_complete device=" + camera.uid);
}
