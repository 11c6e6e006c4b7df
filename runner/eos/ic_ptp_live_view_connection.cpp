/*
 * Takes a listed camera to the point where it accepts commands: its session is opened, session_ is
 * set up and the remote mode entered. connectCamera holds the one running attempt and shares its
 * result with callers who want the same camera, while connectOnce carries out the steps. The
 * session callback leaves its outcome in sessionReady_ or sessionErrors_, which waitForSession
 * polls. The attempt number and the epoch are checked after waits, so an outdated attempt ends
 * with ICCancelled. Once connected, a timer keeps sending a small command while no live view runs.
 */
#include "runner/eos/ic_ptp_live_view.h"

// From a listed camera to one under our control.

using namespace std::chrono_literals;

// Needs connection_ to be set, as it is at both places where connectOnce answers.
QVariantMap ICPtpLiveView::connectionAnswer(const QString &deviceId) const {
    return {{"success", true}, {"deviceId", deviceId}, {"deviceName", connection_->name}};
}

// Already at the first sight of a camera, so that a later connection need not wait for it.
void ICPtpLiveView::openDeviceSession(const QString &uid, const PtpCamera &device) {
    if (sessionReady_.contains(uid) || sessionOpening_.contains(uid)) return;
    sessionOpening_.insert(uid);
    sessionErrors_.remove(uid);
    device->openSession([self = QPointer(this), uid, device = std::weak_ptr(device),
                         start = uptime()](const QString &error) {
        const PtpCamera camera = device.lock();
        // The callback does not keep the camera alive. An answer is dropped when the camera has
        // left the list or another object has taken its uid.
        if (!self || !camera || !self->isListed(uid, camera)) return;
        // The session belongs to the camera, not to the epoch in which it was asked for.
        self->sessionOpening_.remove(uid);
        if (!error.isEmpty()) {
            self->sessionErrors_.insert(uid, error);
            return self->writeDiag("CAM_SESSION open_failed model=" + camera->name() + " error=" + error);
        }
        self->sessionReady_.insert(uid);
        const auto elapsed = qint64((uptime() - start) * 1000);
        self->writeDiag(QString("CAM_SESSION open_complete model=%1 elapsed_ms=%2").arg(camera->name()).arg(elapsed));
    });
}

QCoro::Task<QVariantMap> ICPtpLiveView::connectCamera(QString deviceId) {
    startBrowserIfNeeded(); // may find a camera, and begin to connect it
    if (connectTask_) {
        if (connectTaskDevice_ != deviceId) throw ICPtpError(11, "Another camera is connecting");
        // A second call for the same camera waits for the running attempt instead of starting its
        // own.
        QFuture<QVariantMap> running = connectTask_->future();
        co_return co_await running;
    }
    const quint64 attempt = ++connectAttempt_;
    // Set before the task is made, because connectOnce starts running at once and goes on until
    // its first wait.
    connectTaskDevice_ = deviceId;
    connectTask_.emplace(connectOnce(deviceId, attempt));
    QFuture<QVariantMap> result = connectTask_->future();
    const auto end = qScopeGuard([this, attempt] {
        // If the number has moved on, these fields may already belong to a newer attempt and must
        // be left to it.
        if (connectAttempt_ != attempt) return;
        connectTask_.reset();
        connectTaskDevice_.clear();
    });
    co_return co_await result;
}

QCoro::Task<QVariantMap> ICPtpLiveView::connectOnce(QString deviceId, quint64 attempt) {
    const QString uid = uidOf(deviceId);
    if (closingSession_) throw ICPtpError(12, "相机会话仍在关闭，请等待关闭确认后重连");
    const auto requireWanted = [this, attempt] {
        if (connectAttempt_ != attempt) throw ICCancelled();
    };
    if (closing_) co_await releaseCamera(); // it failed before: ask again
    requireWanted();
    if (!find(uid)) throw ICPtpError(2, "相机已移除，请等待重新发现");
    // A copy, since the entry that find points to can vanish from the list during the waits below.
    const Listed camera = *find(uid);
    // Device objects are compared, not uids, so a camera that came back as a new object also
    // counts as another one.
    if (ptpCamera_ && ptpCamera_ != camera.device) co_await releaseForAnother();
    requireWanted();
    if (gate_->quarantined()) co_await recoverQuarantinedSessionInPlace(camera, attempt);
    // After a successful recovery connection_ is set, and the answer is given here without opening
    // the session again.
    if (connection_ && connection_->device == camera.device) co_return connectionAnswer(deviceId);
    requireWanted();
    if (!isListed(uid, camera.device)) throw ICCancelled();

    // Taken after the release and the recovery above, both of which reset the gate.
    const quint64 epoch = generation();
    openDeviceSession(uid, camera.device);
    send("iccConnectionStage", {{"stage", "sessionOpening"}, {"deviceId", deviceId}});
    co_await waitForSession(camera, attempt);
    if (generation() != epoch) throw ICCancelled();

    // Set before the first command, so that releaseCamera has a device to close if the next steps
    // fail.
    ptpCamera_ = camera.device;
    const auto begin = [this, device = camera.device] {
        takeOver(device);
        enterRemoteMode(15);
    };
    co_await onPtpQueue(begin);
    requireWanted();
    if (generation() != epoch) throw ICCancelled();

    connection_ = Connection{uid, camera.device->name(), camera.device->productId(), camera.device};
    connectedAt_ = uptime();
    startKeepAlive();
    send("iccDeviceConnected", {{"deviceId", deviceId}, {"deviceName", connection_->name}});
    const auto profile = ICCameraCompatibilityProfile::resolve(connection_->name, connection_->productId);
    writeDiag("connected model=" + connection_->name + " profile=" + profile.diagnostic());
    co_return connectionAnswer(deviceId);
}

QCoro::Task<> ICPtpLiveView::waitForSession(Listed camera, quint64 attempt) {
    const quint64 epoch = generation();
    // With a pace of 1 this is 60 s, looked at every 20 ms.
    const double deadline = uptime() + 60 * setup_.pace;
    while (!sessionReady_.contains(camera.uid)) {
        if (sessionErrors_.contains(camera.uid)) throw std::runtime_error(sessionErrors_[camera.uid].toStdString());
        if (connectAttempt_ != attempt || generation() != epoch || !isListed(camera.uid, camera.device))
            throw ICCancelled();
        if (uptime() > deadline) throw ICPtpError(3, "相机已发现，但未完成通信初始化");
        const auto moment = 20ms;
        co_await QCoro::sleepFor(moment);
    }
    // When the session was ready from the start, the loop body and its checks never ran, so the
    // attempt is checked here too.
    if (connectAttempt_ != attempt) throw ICCancelled();
}

void ICPtpLiveView::takeOver(const PtpCamera &device) {
    // What is owed is kept by uuid, so photos still waiting survive a reconnection of the same
    // device object. A new object under that uuid starts with an empty record.
    auto &owed = owedPhotos_[device->uuid()];
    if (!owed || owed->camera.lock() != device) owed = std::make_shared<OwedPhotos>(OwedPhotos{.camera = device});
    session_ = {.camera = device, .owed = owed};
    // Reports left over from before are thrown away, so they cannot change the new session_.
    lateEvents_->take();
}

// Either refusal throws, and the event mode is not asked for if the remote mode was refused. The
// caller's limit is for the first command: 15 s on connecting, 8 s on recovery.
void ICPtpLiveView::enterRemoteMode(double timeout) {
    requirePTP(sendPTP(0x9114, {1}, timeout).code, "RemoteMode");
    requirePTP(sendPTP(0x9115, {1}, 2).code, "EventMode");
}

void ICPtpLiveView::startKeepAlive() {
    keepAliveTimer_.start(paced(5));
    ICCameraLog::console("📷 [ICPtp] Keep-alive 已启动 (每 5s)");
}

void ICPtpLiveView::keepAlive() {
    schedulePtp(0, [this] {
        // Checked when the queued work runs, not when the timer fires, as live view may have begun
        // in between. A failed command is logged and the connection stays as it is.
        if (liveViewActive_) return;
        const Reply reply = sendPTP(0x1001, {}, 2);
        if (!reply.ok())
            ICCameraLog::console("📷 [ICPtp] Keep-alive ⚠️ GetDeviceInfo → 0x" +
                                 QString::number(reply.code, 16));
    });
}
