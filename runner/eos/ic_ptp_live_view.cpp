/*
 * Turns the application's wishes into work for the camera connection and its reports into frames
 * and events. Work on the camera is handed over as lambdas that receive a Body, and coroutines
 * wait for the result. Since the session or the preview can change during such a wait,
 * generation() and live.revision are noted before it and compared after it. A failed preview goes
 * through scheduleRecovery(), the timer and recoverPreview() back to startLiveView(), for as long
 * as the picture is wanted.
 */
#include "runner/eos/ic_ptp_live_view.h"

#include "platform/photo_folder/photo_folder.h"

#include <QDir>
#include <QScopeGuard>
#include <algorithm>

using namespace std::chrono_literals;

ICPtpLiveView::ICPtpLiveView(const Setup &setup)
    : connection_(setup, {.send = [this](const QString &name, const QVariantMap &payload) { send(name, payload); },
                          .found = [this](const PtpCamera &camera) { found(camera); },
                          .frame = [this](const QByteArray &jpeg) { showFrame(jpeg); },
                          .previewFailed = [this](const QString &reason) { scheduleRecovery(reason); },
                          .previewInterrupted =
                              [this] {
                                  // Without this the next startLiveView() would wait for the
                                  // interrupted start instead of making its own.
                                  previewTask_.reset();
                                  latestFrame_.reset();
                                  eventPollTimer_.stop();
                                  cancelRecovery();
                              }}) {
    QDir().mkpath(setup.dataFolder);
    // Captures the folder's path by value; it runs once now and then every hour.
    const auto sweep = [folder = photoFolder(setup.dataFolder)] { sweepPhotosInWorker(folder); };
    sweep();
    connect(&sweepTimer_, &QTimer::timeout, this, sweep);
    sweepTimer_.start(1h);

    eventPollTimer_.setInterval(connection_.clock.paced(1.2));
    // isLive is looked at when the posted work runs, not when the timer fires, so a poll that was
    // queued before the preview ended asks the camera nothing.
    connect(&eventPollTimer_, &QTimer::timeout, this, [this] {
        connection_.post([this](Body &body) {
            if (connection_.live.isLive) body.session.poll();
        });
    });
    recoveryTimer_.setSingleShot(true);
    connect(&recoveryTimer_, &QTimer::timeout, this, [this] {
        // The run number is read when the timer fires. A cancelRecovery() or a newer failure after
        // that raises it and thereby ends this attempt.
        async::detach(this, recoverPreview(recoveryRun_), [this](const Problem &problem) {
            connection_.log("CAM_RECOVERY ended error=" + problem.logged());
        });
    });
    // A turn of the event loop later, so that the search does not begin inside the constructor.
    QTimer::singleShot(0, this, [this] { connection_.discovery().start(); });
}

void ICPtpLiveView::send(const QString &event, const QVariantMap &payload) {
    if (onEvent) onEvent(event, payload);
}

QVariantList ICPtpLiveView::listDevices() {
    connection_.discovery().start();
    QList<PtpCamera> cameras = connection_.discovery().cameras();
    std::ranges::sort(cameras, {}, &PtpCameraDevice::uuid); // of two equal ones the same stays first at every start
    QVariantList devices;
    for (const PtpCamera &camera : std::as_const(cameras)) {
        const auto identity = camera->identity();
        devices << QVariantMap{{"deviceId", deviceIdOf(camera)},  {"uniqueID", camera->uuid()},
                               {"name", camera->name()},          {"modelID", camera->name()},
                               {"manufacturer", "Canon"},         {"vendorId", identity.vendorId},
                               {"productId", identity.productId}, {"serialNumber", identity.serialNumber},
                               {"usbPort", identity.usbPort},     {"isExternal", true}};
    }
    return devices;
}

// The live picture.

// The first camera that is found shows its picture without being asked.
void ICPtpLiveView::found(const PtpCamera &camera) {
    hasShownFrames_ = false;
    // First in the order of discovery, not in the sorted order of listDevices().
    const bool isFirst = connection_.discovery().cameras().first() == camera;
    // primingIn_ holds the epoch of the attempt under way: within it no second one begins, but
    // after a change of session a new one may. A camera that is already connected is left in
    // place.
    if (!isFirst || primingIn_ == generation() || connection_.camera()) return;
    primingIn_ = generation();
    // Nothing to do on failure here, as prime() reports it as an event itself.
    async::detach(this, prime(deviceIdOf(camera)), [](const Problem &) {});
}

QCoro::Task<> ICPtpLiveView::prime(QString deviceId) {
    const quint64 epoch = generation();
    // Clears only its own mark; a later epoch may have set another one meanwhile.
    const auto end = qScopeGuard([this, epoch] {
        if (primingIn_ == epoch) primingIn_.reset();
    });
    std::optional<Problem> problem;
    try {
        co_await connection_.connectCamera(deviceId, true);
        if (generation() == epoch) co_await startLiveView();
    } catch (const ICCancelled &) { // somebody wants another camera
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    // A failure from a session that has been replaced is kept quiet, since it says nothing about
    // the present one.
    if (problem && generation() == epoch)
        send("iccPreviewFailed", {{"message", problem->text()}, {"code", problem->code()}});
}

// Three cases: a running picture only gets its last frame shown again, a start under way is shared
// by whoever else asks, and otherwise a new start is made. So two calls in a row start the
// camera's preview once.
QCoro::Task<> ICPtpLiveView::startLiveView() {
    // Set before anything can throw, because recoverPreview() gives up when the picture is not
    // wanted.
    isWanted_ = true;
    if (connection_.isClosing()) throw Problem("相机会话关闭未确认，不能重新启动预览");
    if (connection_.live.isLive) {
        replayRecentFrame();
        co_return;
    }
    if (previewTask_) {
        // A future of our own, since previewTask_ may be reset while we wait.
        QFuture<void> running = previewTask_->future();
        co_await running;
        co_return;
    }
    const quint64 epoch = generation();
    const quint64 revision = connection_.live.revision;
    previewTask_.emplace(startPreviewOnce(epoch, revision));
    QFuture<void> started = previewTask_->future();
    // When the epoch or the revision has moved on, previewTask_ may already hold a newer start,
    // which must stay.
    const auto end = qScopeGuard([this, epoch, revision] {
        if (generation() == epoch && connection_.live.revision == revision) previewTask_.reset();
    });
    co_await started;
}

QCoro::Task<> ICPtpLiveView::startPreviewOnce(quint64 epoch, quint64 revision) {
    const PtpCamera camera = connection_.camera();
    if (!camera) throw Problem("没有连接的相机");
    const auto profile = ICCameraCompatibilityProfile::resolve(camera->name(), camera->identity().productId);
    // The revision travels with the work, so that the preview it starts can be told from later
    // ones.
    const auto start = [profile, revision](Body &body) { body.preview.start(profile, revision); };
    auto starting = connection_.run(start);
    co_await starting;
    // An overtaken start ends as cancelled and must not set the event poll going for a preview
    // that is no longer its own.
    if (generation() != epoch || connection_.live.revision != revision) throw ICCancelled();
    eventPollTimer_.start();
}

void ICPtpLiveView::showFrame(const QByteArray &jpeg) {
    // Kept even when nobody listens, so that replayRecentFrame() has something for a listener who
    // comes right after.
    latestFrame_ = Frame{jpeg, EosClock::now()};
    // The exchange makes this line appear once for each time found() has reset the flag.
    if (!std::exchange(hasShownFrames_, true))
        connection_.log(
            QString("CAM_LATENCY stage=native_first_frame elapsed_ms=%1").arg(connection_.discovery().msSinceAttach()));
    if (onFrame) onFrame(jpeg);
}

// Spares a new listener the wait for the next frame. One who comes 0.1 s after the last frame gets
// it, one who comes after 0.2 s does not, as it would show a moment already past.
void ICPtpLiveView::replayRecentFrame() {
    constexpr double stillFresh = 0.15;
    if (latestFrame_ && EosClock::now() - latestFrame_->shownAt < stillFresh && connection_.live.isLive && onFrame)
        onFrame(latestFrame_->jpeg);
}

void ICPtpLiveView::stopLiveView() {
    // First of all, so that a recovery still waiting for freeButtons() finds the picture unwanted
    // and does not bring it back.
    isWanted_ = false;
    if (connection_.live.isLive)
        ICCameraLog::console(QString("📷 [ICPtp] LiveView 已停止 (frames=%1)").arg(connection_.live.frames));
    connection_.interruptPreview();
    // The way back of a camera that hangs has ended, too, and with it what would have opened its gate again.
    if (connection_.isQuarantined())
        async::detach(this, connection_.freeButtons(), [](const Problem &) {});
    else
        connection_.post([](Body &body) { body.shutter.release(); });
}

// And its way back.

void ICPtpLiveView::scheduleRecovery(const QString &reason) {
    // The picture has failed, so its last frame must not be replayed as if it were live.
    latestFrame_.reset();
    if (!connection_.isStable()) return;
    connection_.log("CAM_RECOVERY scheduled reason=" + reason);
    // Overtakes a recovery that is still waiting somewhere. Starting the timer again also replaces
    // a pending one, so several failures in a row lead to one attempt.
    ++recoveryRun_;
    ++recoveryAttempts_;
    recoveryReason_ = reason;
    // Before pacing, the delays are 0.35, 0.7, 1.05, 1.4 and 1.75 s, and from the sixth attempt on
    // 2 s.
    recoveryTimer_.start(connection_.clock.paced(std::min(2.0, 0.35 * recoveryAttempts_)));
}

void ICPtpLiveView::cancelRecovery() {
    // Stopping the timer does not reach a recoverPreview() that already runs; the new number does,
    // at its next isCurrent(). With the attempts back at zero, the next failure waits the shortest
    // time again.
    ++recoveryRun_;
    recoveryTimer_.stop();
    recoveryAttempts_ = 0;
}

QCoro::Task<> ICPtpLiveView::recoverPreview(quint64 run) {
    const auto isCurrent = [this, run] { return recoveryRun_ == run && connection_.isStable(); };
    if (!isCurrent()) co_return;
    // The shot goes first. Each such delay counts as an attempt, so the waits grow here too.
    if (connection_.isShooting()) {
        scheduleRecovery("waiting_for_capture");
        co_return;
    }
    ++connection_.live.revision; // a start that still runs gives way
    // Both must be cleared, or startLiveView() would take the picture for running or wait for the
    // start just given up.
    connection_.live.isLive = false;
    previewTask_.reset();
    co_await connection_.freeButtons();
    // While the buttons were being freed, the recovery may have been overtaken or the picture
    // stopped.
    if (!isCurrent() || !isWanted_) co_return;

    QString failure;
    try {
        co_await startLiveView();
    } catch (const std::exception &error) {
        failure = error.what();
    }
    if (failure.isEmpty()) {
        recoveryAttempts_ = 0;
        // The attempts are back at zero, so a later failure starts with the short delay. An
        // overtaken run does not schedule a retry, which is left to whoever raised the number.
        connection_.log("CAM_RECOVERY preview_restored reason=" + recoveryReason_);
    } else if (isCurrent()) {
        scheduleRecovery("retry: " + failure);
    }
}

// Settings.

QCoro::Task<QVariantList> ICPtpLiveView::getAllPropertyOptions() {
    // A change of session gives an empty list; other failures reach the caller.
    const auto read = [](Body &body) { return body.session.readProperties(); };
    auto reading = connection_.run(read);
    try {
        co_return co_await reading;
    } catch (const ICCancelled &) {
        co_return QVariantList();
    }
}

QCoro::Task<QVariant> ICPtpLiveView::getPropertyOptions(quint32 code) {
    // While live view runs, it must not stutter, and the event poll brings what is missing.
    const int attempts = connection_.live.isLive ? 1 : 4;
    const auto read = [code, attempts](Body &body) { return body.session.readProperty(code, attempts); };
    auto reading = connection_.run(read);
    try {
        co_return co_await reading;
    } catch (const ICCancelled &) {
        co_return QVariant();
    }
}

QCoro::Task<bool> ICPtpLiveView::setEOSProperty(quint16 code, quint32 value) {
    // The release and the write are one piece of work, in this order, so a button held by
    // preFocus() is let go before the value changes.
    const auto write = [code, value](Body &body) {
        body.shutter.release();
        return body.session.writeAndConfirm(code, value);
    };
    auto writing = connection_.run(write);
    try {
        co_return co_await writing;
    } catch (const ICCancelled &) {
        // So false means either that the camera did not confirm the value or that the session
        // changed; other failures are thrown.
        co_return false;
    }
}

// Photos.

QCoro::Task<> ICPtpLiveView::preFocus() {
    if (!connection_.camera()) throw Problem("没有连接的相机");
    const auto focus = [](Body &body) { body.shutter.prepareAhead(); };
    auto focusing = connection_.run(focus);
    co_await focusing;
}

QCoro::Task<> ICPtpLiveView::cancelPreFocus() {
    const auto release = [](Body &body) { body.shutter.release(); };
    auto releasing = connection_.tryRun(release);
    co_await releasing;
}

QCoro::Task<QVariantMap> ICPtpLiveView::capturePhoto(EosShot::Wish wish) {
    const double start = EosClock::now();
    // Held across the wait, so that the result names the camera that took the photo even if
    // another is connected by then.
    const PtpCamera camera = connection_.camera();
    if (!camera || connection_.isQuarantined() || !connection_.isStable()) throw Problem("没有连接的 PTP 相机");
    connection_.log("CAM_SHUTTER requested");
    const quint64 epoch = generation();
    // The poll rests during the shot. The guard sets it going again however the shot ends, unless
    // the session has changed.
    eventPollTimer_.stop();
    const auto end = qScopeGuard([this, epoch] {
        if (generation() == epoch) eventPollTimer_.start();
    });
    // The coroutine and its work share the shot, while shots_ holds it weakly: takeBackPhoto() can
    // reach it as long as it lasts, and ended ones are swept out at the next capture.
    const auto shot = std::make_shared<EosShot>(wish);
    shots_.removeIf([](const std::weak_ptr<EosShot> &old) { return old.expired(); });
    shots_ << shot;
    const auto shoot = [shot](Body &body) { return body.shutter.shoot(*shot); };
    auto shooting = connection_.run(shoot);
    const EosShutter::Photo photo = co_await shooting;
    // The photo exists although its session is over. It is announced as an event, which the stream
    // handler delivers in spite of the changed epoch, and the caller is told that the call was
    // cancelled.
    if (generation() != epoch) {
        send("iccPhotoRescued", {{"path", photo.path},
                                 {"inMemory", liesInMemory(photo.path)},
                                 {"deviceId", deviceIdOf(camera)},
                                 {"shotId", wish.id},
                                 {"takenAt", photo.takenAt.toMSecsSinceEpoch()}});
        throw ICCancelled();
    }
    co_return QVariantMap{{"success", true},
                          {"rawPath", photo.path},
                          {"inMemory", liesInMemory(photo.path)},
                          {"width", qint64(photo.size.width())},
                          {"height", qint64(photo.size.height())},
                          {"deviceName", camera->name()},
                          {"deviceId", deviceIdOf(camera)},
                          {"onCard", photo.isOnCard},
                          {"elapsedMs", qint64((EosClock::now() - start) * 1000)}};
}

// A shot that has ended can no longer be locked and is passed over. takeBack() is called only on a
// shot with this id, and the search stops at the first that agrees.
bool ICPtpLiveView::takeBackPhoto(const QString &shotId) {
    return std::ranges::any_of(shots_, [&](const std::weak_ptr<EosShot> &waiting) {
        const auto shot = waiting.lock();
        return shot && shot->wish.id == shotId && shot->takeBack();
    });
}
