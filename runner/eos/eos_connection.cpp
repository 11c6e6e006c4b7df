/*
 * Brings a listed camera under remote control and lets go of it again when it is released, lost or
 * stuck. Coroutines on the GUI thread lead through the steps: open the session with sessions_,
 * build body_ on the link's queue, shake hands, then set connection_. After a wait, two numbers
 * tell whether a step is still wanted: connectAttempt_ stands for one try at connecting, the
 * gate's generation for the session. invalidate() is the common end: it resets the gate, forgets
 * the camera and has the queue destroy body_.
 */
#include "runner/eos/eos_connection.h"

#include "platform/photo_folder/photo_folder.h"
#include "runner/eos/ic_camera_profile.h"

#include <QScopeGuard>

namespace {

const QString deviceIdPrefix = "iccptp:";

// "iccptp:ABC" gives "ABC"; an id without the prefix gives an empty text.
QString uidOf(const QString &deviceId) {
    return deviceId.startsWith(deviceIdPrefix) ? deviceId.mid(deviceIdPrefix.size()) : QString();
}

} // namespace

QString deviceIdOf(const PtpCamera &camera) { return deviceIdPrefix + camera->uuid(); }

EosConnection::EosConnection(const Setup &setup, Events events)
    : clock{setup.pace}, setup_(setup), events_(std::move(events)), log_(setup_.dataFolder + "/ptp_diag.log"),
      sessions_(clock, [this](const QString &line) { log(line); }),
      link_(*this, gate_, log_, clock,
            {.timedOut =
                 [this](quint16 operation) {
                     log("CAM_RECOVERY transport_timeout_in_place op=0x" + QString::number(operation, 16));
                     // Only the picture stops. The session is kept, and if the gate is in
                     // quarantine, the next connectCamera() shakes hands again in place.
                     live.isLive = false;
                     events_.previewFailed("相机通信超时，正在原地恢复");
                 },
             .sessionForgotten =
                 [this](const PtpCamera &camera) {
                     // While we close a session ourselves its end is expected, and the camera must
                     // not count as lost.
                     if (closingSession_) return;
                     log("CAM_RECOVERY session_forgotten");
                     discovery_.lose(camera); // it gets a new one as if it had just been plugged in
                 }}),
      discovery_(setup_.makeBrowser, clock,
                 {.found = [this](const PtpCamera &camera) { found(camera); },
                  .lost = [this](const PtpCamera &camera) { lost(camera); },
                  .isConnected = [this](const QString &uid) { return connection_ && connection_->uuid() == uid; },
                  .log = [this](const QString &line) { log(line); }}) {
    connect(&keepAliveTimer_, &QTimer::timeout, this, [this] {
        post([this](Body &body) {
            // Asked on the queue, just before the command, since live view may have started after
            // the timer fired.
            if (!live.isLive) body.session.keepAlive();
        });
    });
}

EosConnection::~EosConnection() {
    gate_->reset(); // a command that still waits for its answer ends now
    link_.postAlways([this] { body_.reset(); });
}

void EosConnection::post(std::function<void(Body &)> work, double after) {
    link_.post(
        [this, work = std::move(work)] {
            // Looked up when the work runs, not when it is posted: the camera may have gone in
            // between, and then the work is dropped.
            if (body_) work(*body_);
        },
        after);
}

bool EosConnection::isStable() const {
    return connection_ && !closingSession_ && !recoveringSession_ && !discovery_.isAbsent();
}

QVariantMap EosConnection::state() const {
    // During recovery or closing this says not connected, though the name and id of the camera are
    // still given below.
    QVariantMap state{{"connected", connection_ && !recoveringSession_ && !isClosing()},
                      {"quarantined", isQuarantined()},
                      {"recovering", recoveringSession_},
                      {"liveView", live.isLive.load()},
                      {"frameCount", qint64(live.frames)}};
    if (!connection_) return state;
    state["deviceName"] = connection_->name();
    state["deviceId"] = deviceIdOf(connection_);
    return state;
}

void EosConnection::usbPresenceChanged(bool present) {
    if (!present) {
        invalidate();
        sessions_.forgetAll();
    }
    discovery_.usbPresenceChanged(present);
    if (!present) events_.send("iccDeviceListChanged", {});
}

void EosConnection::found(const PtpCamera &camera) {
    sessions_.open(camera); // so that a later connection need not wait for it
    events_.send("iccDeviceListChanged", {});
    events_.found(camera);
}

void EosConnection::lost(const PtpCamera &camera) {
    sessions_.forget(camera);
    // Another camera's session goes on.
    if (ptpCamera_ == camera || connectTaskDevice_ == deviceIdOf(camera) || (!connection_ && !connectTask_))
        invalidate();
    events_.send("iccDeviceListChanged", {});
}

// From a listed camera to one under our control.

QCoro::Task<QVariantMap> EosConnection::connectCamera(QString deviceId, bool byItself) {
    discovery_.start(); // may find a camera, and begin to connect it
    // One attempt runs at a time. A call for the same camera joins it. A call for another one
    // replaces it only if a person asks now and the running attempt began by itself; otherwise it
    // is refused as busy.
    if (connectTask_ && connectTaskDevice_ != deviceId) {
        if (byItself || !connectsByItself_) throw Problem("另一台相机正在连接，请稍候再试", EosProblem::busy);
        cancelConnecting();
    }
    // A person who joins an automatic attempt makes it theirs, so it can't be replaced any more.
    // An automatic call that joins leaves the flag as it was.
    connectsByItself_ = byItself && (!connectTask_ || connectsByItself_);
    if (connectTask_) {
        QFuture<QVariantMap> running = connectTask_->future();
        co_return co_await running;
    }
    const quint64 attempt = ++connectAttempt_;
    connectTaskDevice_ = deviceId;
    connectTask_.emplace(connectOnce(deviceId, attempt));
    QFuture<QVariantMap> result = connectTask_->future();
    const auto end = qScopeGuard([this, attempt] {
        // After a cancellation or a newer attempt these members are no longer ours, and clearing
        // them would wipe out the newer task.
        if (connectAttempt_ != attempt) return;
        connectTask_.reset();
        connectTaskDevice_.clear();
    });
    co_return co_await result;
}

QCoro::Task<QVariantMap> EosConnection::connectOnce(QString deviceId, quint64 attempt) {
    if (closingSession_) throw Problem("相机会话仍在关闭，请等待关闭确认后重连", EosProblem::busy);
    // Needed after every wait, as the attempt may have been cancelled meanwhile.
    const auto requireWanted = [this, attempt] {
        if (connectAttempt_ != attempt) throw ICCancelled();
    };
    if (isCloseUnconfirmed_) co_await release(); // ask again
    requireWanted();
    const PtpCamera camera = discovery_.find(uidOf(deviceId));
    if (!camera || discovery_.isLeftAlone(camera->uuid())) throw Problem("相机已移除，请等待重新发现");
    if (ptpCamera_ && ptpCamera_ != camera) co_await releaseForAnother();
    requireWanted();
    // Comes before the question whether it is connected: a camera that got stuck is still in
    // connection_, but needs a new handshake first.
    if (isQuarantined()) co_await recoverInPlace(camera, attempt);
    requireWanted();
    // Holds for a camera that was connected all along and for one that recoverInPlace() has just
    // brought back.
    if (connection_ == camera) co_return connected(camera);
    if (!discovery_.has(camera)) throw ICCancelled();

    // Taken only now, because releasing or recovering above resets the gate and so changes the
    // generation.
    const quint64 epoch = generation();
    const auto requireSession = [this, epoch, requireWanted] {
        requireWanted();
        if (generation() != epoch) throw ICCancelled();
    };
    sessions_.open(camera);
    events_.send("iccConnectionStage", {{"stage", "sessionOpening"}, {"deviceId", deviceId}});
    co_await sessions_.awaitOpen(camera);
    requireSession();
    // Another program had it when it came, so it could not tell its model before.
    if (!ICCameraPreviewPolicy::shouldUseCanonEosProtocol(camera->name())) {
        co_await sessions_.close(camera);
        discovery_.lose(camera);
        throw Problem("这台相机不是 EOS 相机，无法使用：" + camera->name());
    }

    // Set before the first command. Should the handshake fail, lost() and release() still know
    // which camera to end.
    ptpCamera_ = camera;
    const auto begin = [this, camera] {
        takeOver(camera);
        body_->session.enterRemoteMode(15);
    };
    co_await link_.run(begin);
    requireSession();

    // Before the event, so that a listener who asks for state() finds the camera connected.
    const QVariantMap answer = connected(camera);
    events_.send("iccDeviceConnected", {{"deviceId", deviceId}, {"deviceName", camera->name()}});
    const auto profile = ICCameraCompatibilityProfile::resolve(camera->name(), camera->identity().productId);
    log("connected model=" + camera->name() + " profile=" + profile.diagnostic());
    co_return answer;
}

QVariantMap EosConnection::connected(const PtpCamera &camera) {
    ptpCamera_ = connection_ = camera;
    if (!keepAliveTimer_.isActive()) keepAliveTimer_.start(clock.paced(5));
    return {{"success", true}, {"deviceId", deviceIdOf(camera)}, {"deviceName", camera->name()}};
}

// On the queue.
void EosConnection::takeOver(const PtpCamera &camera) {
    auto &memory = memories_[camera->uuid()];
    if (!memory) memory = std::make_shared<EosMemory>();
    // The memory is kept by uuid beyond a session, but photos still owed belong to one plugged-in
    // camera object. After replugging it is another object, and nothing is owed.
    if (memory->cable.lock() != camera) {
        memory->cable = camera;
        memory->owed = {};
    }
    // The id is fixed here, as connection_ may already be another camera when the report is
    // handled.
    const auto changed = [this, id = deviceIdOf(camera)](QVariantMap report) {
        report["deviceId"] = id;
        link_.onGui([this, report] { events_.send("iccPropertiesChanged", report); });
    };
    const auto rescued = [this, id = deviceIdOf(camera)](QVariantMap photo) {
        photo["deviceId"] = id;
        QMetaObject::invokeMethod(
            this, [this, photo] { events_.send("iccPhotoRescued", photo); }, Qt::QueuedConnection);
    };
    // Remembers the revision on the queue and compares it on the GUI thread. interruptPreview()
    // raises it, so frames and failures still on their way from an older preview are dropped.
    const auto whileWanted = [this](std::function<void()> work) {
        link_.onGui([this, revision = live.revision.load(), work = std::move(work)] {
            if (live.revision == revision) work();
        });
    };
    const auto frame = [this, whileWanted](const QByteArray &jpeg) {
        whileWanted([this, jpeg] {
            if (live.isLive) events_.frame(jpeg);
        });
    };
    const auto failed = [this, whileWanted](const QString &reason) {
        whileWanted([this, reason] { events_.previewFailed(reason); });
    };
    const QString samples = setup_.keepFrameSamples ? setup_.dataFolder : QString();
    body_.reset(); // first, since its end takes the camera from the link
    body_ = std::make_unique<Body>(EosSession::Setup{link_, photoFolder(setup_.dataFolder), changed, rescued}, camera,
                                   memory, EosPreview::Setup{link_, live, samples, frame, failed});
}

// A command reached the camera and was never answered. Shakes hands again without closing the session.
QCoro::Task<> EosConnection::recoverInPlace(PtpCamera camera, quint64 attempt) {
    // Doesn't compare generations, since lifting the quarantine on the way resets the gate.
    const auto requireCamera = [this, camera, attempt] {
        if (connectAttempt_ != attempt || !discovery_.has(camera)) throw ICCancelled();
    };
    requireCamera();
    recoveringSession_ = true;
    const auto end = qScopeGuard([this] { recoveringSession_ = false; });
    interruptPreview();
    events_.send("iccConnectionStage", {{"stage", "recovering"}, {"deviceId", deviceIdOf(camera)}});
    log("CAM_RECOVERY in_place_begin device=" + camera->uuid());

    co_await freeButtons();
    requireCamera();
    const auto shakeHands = [](Body &body) { body.session.enterRemoteMode(8); };
    auto running = run(shakeHands);
    co_await running;
    requireCamera();
    connected(camera);
    log("CAM_RECOVERY in_place_complete device=" + camera->uuid());
}

QCoro::Task<> EosConnection::freeButtons() {
    liftQuarantine();
    const auto release = [this](Body &body) {
        body.shutter.forgetFocus();
        body.session.releaseShutter();
        // Once more, because a stuck camera may leave the release unanswered too, and the commands
        // that follow must get through.
        liftQuarantine();
    };
    auto releasing = tryRun(release);
    co_await releasing;
}

// And back: the camera is left as a person would want to find it.

void EosConnection::cancelConnecting() {
    // The running attempt sees the new number at its next check and ends with ICCancelled.
    ++connectAttempt_;
    connectTask_.reset();
    connectTaskDevice_.clear();
}

void EosConnection::interruptPreview() {
    ++live.revision;
    live.isLive = false;
    events_.previewInterrupted();
}

void EosConnection::invalidate(bool keepConnecting) {
    gate_->reset();
    interruptPreview();
    // True is passed when a camera is released on the way to another one: the attempt that asked
    // for this must survive it.
    if (!keepConnecting) {
        cancelConnecting();
        isCloseUnconfirmed_ = false;
    }
    keepAliveTimer_.stop();
    ptpCamera_.reset();
    const PtpCamera left = std::exchange(connection_, nullptr);
    // body_ belongs to the queue, so it ends there, behind work that may still be using it.
    link_.postAlways([this] { body_.reset(); });
    if (left || !keepConnecting) events_.send("iccDeviceDisconnected", {});
}

void EosConnection::liftQuarantine() {
    if (isQuarantined()) gate_->reset();
}

QCoro::Task<> EosConnection::disconnectCamera() {
    // If a closing is under way, release() refuses below, and an attempt that waits for that
    // closing goes on undisturbed.
    if (!closingSession_) cancelConnecting();
    co_await release();
}

QCoro::Task<> EosConnection::release() {
    if (closingSession_) throw Problem("相机会话正在关闭", EosProblem::busy);
    closingSession_ = true;
    const auto end = qScopeGuard([this] { closingSession_ = false; });
    liftQuarantine();
    interruptPreview();
    keepAliveTimer_.stop();
    const PtpCamera camera = ptpCamera_;
    // Photos come first, while the camera is still in remote mode and its session open.
    co_await fetchOwedPhotos();
    if (ptpCamera_ != camera) co_return; // whoever ended the session has told it
    // Taken after the photos, since fetching them may lift a quarantine and change the generation
    // without ending the session.
    const quint64 epoch = generation();
    if (camera) {
        const auto leave = [](Body &body) { body.session.leaveRemoteMode(); };
        auto leaving = tryRun(leave);
        co_await leaving;
        if (generation() == epoch) co_await closeSession(camera);
    }
    if (generation() != epoch) co_return;
    invalidate(true);
    live.frames = 0;
    ICCameraLog::console("📷 [ICPtp] 已断开");
}

// Another camera is wanted, maybe because this one hangs.
QCoro::Task<> EosConnection::releaseForAnother() {
    try {
        co_await release();
        co_return;
    } catch (const std::exception &error) {
        log(QString("CAM_SESSION close_unconfirmed error=") + error.what());
    }
    // The doubt concerns the old camera; left standing, it would make isClosing() true for the new
    // one.
    isCloseUnconfirmed_ = false;
    invalidate(true);
}

QCoro::Task<> EosConnection::fetchOwedPhotos() {
    const PtpCamera camera = ptpCamera_;
    const auto fetch = [](Body &body) {
        // Lets go of the shutter before asking for what is owed.
        body.shutter.release();
        body.session.fetchOwedPhotos();
    };
    auto fetching = tryRun(fetch);
    co_await fetching;
    // A fetch that went unanswered must not block the commands that leave or reset the camera.
    if (ptpCamera_ == camera) liftQuarantine();
}

QCoro::Task<> EosConnection::closeSession(PtpCamera camera) {
    const quint64 epoch = generation();
    // Stays true when closing throws. isClosing() then holds on, and the next connectOnce() tries
    // the release again before anything else.
    isCloseUnconfirmed_ = true;
    co_await sessions_.close(camera);
    if (generation() != epoch) throw ICCancelled();
    isCloseUnconfirmed_ = false;
}

QCoro::Task<bool> EosConnection::resetBeforeExit() {
    if (closingSession_) co_return false;
    closingSession_ = true;
    const auto end = qScopeGuard([this] { closingSession_ = false; });
    cancelConnecting();
    interruptPreview();
    keepAliveTimer_.stop();
    liftQuarantine();
    co_await fetchOwedPhotos();
    // As in release(), taken after the photos, so that only an end of the session from elsewhere
    // makes the answer false.
    const quint64 epoch = generation();
    const PtpCamera camera = ptpCamera_;
    const auto reset = [](Body &body) { body.session.resetBody(); };
    auto resetting = tryRun(reset);
    co_await resetting;
    try {
        if (camera) co_await closeSession(camera);
        co_await closeOtherSessions();
    } catch (const std::exception &error) {
        log(QString("CAM_SESSION close_unconfirmed error=") + error.what());
        co_return false;
    }
    if (generation() != epoch) co_return false;
    invalidate();
    co_return true;
}

// Of cameras that were only seen, and opened to be ready. One that still opens is closed behind that.
QCoro::Task<> EosConnection::closeOtherSessions() {
    // A copy, because cameras may come and go while the loop waits.
    const QList<PtpCamera> cameras = discovery_.cameras();
    for (const PtpCamera &camera : cameras)
        try {
            if (sessions_.has(camera)) co_await sessions_.close(camera);
        } catch (const Problem &problem) {
            // One camera that doesn't close is only logged, so that the others still get their
            // turn.
            log("CAM_SESSION close_unconfirmed error=" + problem.logged());
        }
}

QCoro::Task<> EosConnection::leaveAlone(QString deviceId) {
    const QString uid = uidOf(deviceId);
    // Marked before anything is released, so that connectOnce() refuses the camera from here on.
    // The mark also stays when no such camera is there now.
    discovery_.leaveAlone(uid);
    const PtpCamera camera = discovery_.find(uid);
    if (!camera) co_return;
    try {
        if (ptpCamera_ == camera || connectTaskDevice_ == deviceId) co_await disconnectCamera();
        // Asked again, as the disconnection above may have closed this session already.
        if (sessions_.has(camera)) co_await sessions_.close(camera);
    } catch (...) {
        discovery_.takeBack(uid); // it isn't free
        throw;
    }
    discovery_.lose(camera);
}

void EosConnection::takeBack(const QString &deviceId) { discovery_.takeBack(uidOf(deviceId)); }
