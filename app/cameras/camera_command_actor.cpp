/*
 * Runs the commands for one camera through a queue and keeps its connection state. An operation
 * builds a Command with the present connection's context, enqueue gives it a turn, execute runs
 * the driver's work, and outcome applies the time limit. The caller's answer and the queue's turn
 * end separately: the promise is settled first, while the turn lasts until the driver's work has
 * really ended. Callers and queued work share state_, epoch_ and connection_, so these are checked
 * again after waiting. Lost connections and timeouts lead from execute to recovery.
 */
#include "cameras/camera_command_actor.h"

#include "cameras/core/camera_op_log.h"

#include <QDebug>
#include <QUuid>

// The queue and the operations. How a connection is mended is in camera_recovery.cpp.

using namespace camera;

namespace {

// False when the limit passed first.
QCoro::Task<bool> endsWithin(QFuture<QByteArray> running, std::chrono::milliseconds limit) {
    // Swallows the operation's own failure, so that failing in time also counts as ended. The
    // caller then gets the error by awaiting `running` itself.
    const auto settle = [](QFuture<QByteArray> future) -> QCoro::Task<> {
        try {
            co_await future;
        } catch (const std::exception &) {
        }
    };
    auto settled = async::withTimeout(settle(running), limit);
    try {
        co_await settled;
        co_return true;
    } catch (const async::TimedOut &) {
    }
    co_return false;
}

} // namespace

// Gives operations without a result the queue's common type. The empty array also tells execute
// that there is no late photo to report.
QCoro::Task<QByteArray> CameraCommandActor::answerless(QCoro::Task<> task) {
    co_await task;
    co_return QByteArray();
}

CameraCommandActor::CameraCommandActor(QString deviceKey, CameraDriver &driver, HostLease &leases)
    : deviceKey_(std::move(deviceKey)), driver_(driver), leases_(leases), leaseKey_(deviceKey_) {}

void CameraCommandActor::setListed(const CameraDescriptor *camera) {
    // Kept when the camera leaves the list, so that openSession can still lease it under its body.
    if (camera) body_ = camera->body;
    // Only a change counts; a repeated list with the same answer triggers nothing.
    const bool wasListed = std::exchange(isListed_, camera != nullptr);
    if (isListed_ && !wasListed) welcomeBack();
    if (wasListed && !isListed_) onLost();
}

void CameraCommandActor::setState(LinkState state) {
    if (state == state_) return;
    state_ = state;
    emit stateChanged(state);
}

void CameraCommandActor::requireConnected(const QString &operation) const {
    // `capturing` is refused too, so other work is turned away during a shot instead of queueing
    // behind it.
    if (state_ == LinkState::connected) return;
    throw CameraError("INVALID_STATE", ErrorKind::protocol, operation, false, "相机正忙，请稍候再试",
                      "状态 " + nameOf(state_) + " 不允许 " + operation + ": " + deviceKey_);
}

void CameraCommandActor::checkEpoch(const CommandContext &context, const QString &command) const {
    if (context.epoch != epoch_)
        throw CameraError("STALE_EPOCH", ErrorKind::protocol, command, false, "相机刚刚重新连接，请再试一次",
                          "连接已更换，迟到结果拒收: " + deviceKey_ + "/" + command);
}

CommandContext CameraCommandActor::newContext() const {
    if (!connection_)
        throw CameraError("NOT_CONNECTED", ErrorKind::connectionLost, "open", true, "相机没有连接",
                          "设备未连接: " + deviceKey_);
    // Takes the connection's epoch, not epoch_. If a timeout raises epoch_ from 4 to 5, new
    // contexts still carry 4 and are refused until openSession makes a connection with a newer
    // one.
    return {newRequestId(), deviceKey_, connection_->connectionId, connection_->epoch};
}

QCoro::Task<QByteArray> CameraCommandActor::enqueue(Command command, Body body) {
    // Shared, because the queued turn still needs the promise when the caller has stopped waiting.
    const auto result = std::make_shared<QPromise<QByteArray>>();
    result->start();
    auto turn = queue_.run([this, command, body, result] { return execute(command, body, result); });
    async::detach(this, std::move(turn), [](const Problem &) {}); // `result` carries the failure
    QFuture<QByteArray> answer = result->future();
    co_return co_await answer;
}

QCoro::Task<> CameraCommandActor::execute(Command command, Body body, std::shared_ptr<QPromise<QByteArray>> result) {
    const CommandContext &context = command.context;
    const OpTimer timer(
        {context.requestId, deviceKey_, context.connectionId, context.epoch, driverToken(driver_.id()), command.name},
        command.kind);
    std::optional<async::Shared<QByteArray>> running;
    std::optional<CameraError> problem;
    try {
        // Checked in the turn itself, since the connection may have changed while the command was
        // queued. If this or the lease check throws, `running` stays empty and the driver is never
        // called.
        if (command.checksEpoch) checkEpoch(context, command.name);
        leases_.checkHeld(leaseKey_, owner());
        running.emplace(body());
        auto ending = outcome(command, running->future());
        QByteArray answer = co_await ending;
        // The connection may also have changed during the work. Its answer is then refused here,
        // and a photo goes out through photoCameLate below.
        if (command.checksEpoch) checkEpoch(context, command.name);
        timer.ok();
        result->addResult(answer);
    } catch (const std::exception &) {
        const QString stage = command.kind ? nameOf(*command.kind) : "-";
        problem = classify(std::current_exception(), stage);
        if (awaitsDevice_) // whatever the cable's end looked like from below
            problem.emplace("DEVICE_LOST", ErrorKind::connectionLost, stage, true, "相机已断开，接回后会自动恢复");
        timer.failed(std::make_exception_ptr(*problem));
        result->setException(std::make_exception_ptr(*problem));
    }
    // The caller can go on from here, but the turn is not over.
    result->finish();
    if (problem) considerRecovery(*problem);
    if (!running) co_return;
    // Holds the queue until the driver is done, even after a timeout, so that the next command
    // cannot overlap this one.
    QFuture<QByteArray> settled = running->future(); // also when nobody waits for it any more
    try {
        const QByteArray photo = co_await settled;
        if (problem && !photo.isEmpty()) emit driver_.photoCameLate({deviceKey_, context.requestId, photo});
    } catch (const std::exception &) {
    }
    // Cleared whether the late shot succeeded or failed; until then ensureConnected refuses with
    // CAPTURE_BUSY.
    if (command.kind == CommandKind::shutter) shotIsOverdue_ = false;
}

QCoro::Task<QByteArray> CameraCommandActor::outcome(Command command, QFuture<QByteArray> running) {
    auto ending = endsWithin(running, command.limit);
    if (!co_await ending) {
        lastError_ = command.name + " 超时，等待底层操作结束，禁止并发重试";
        // Makes the late answer stale. A command from an older connection must not raise the epoch
        // again, or it would invalidate the present one.
        if (command.checksEpoch && command.context.epoch == epoch_) ++epoch_;
        if (command.kind == CommandKind::shutter) {
            shotIsOverdue_ = true;
            async::detach(this, driver_.takeBack(deviceKey_, command.context.requestId), [](const Problem &) {});
        }
        // A draining command does not fail here: it marks the state as error and waits on for its
        // real outcome.
        if (!command.drains) throw async::TimedOut("相机没有响应，请稍候再试");
        setState(LinkState::error);
    }
    co_return co_await running;
}

void CameraCommandActor::considerRecovery(const CameraError &error) {
    const bool isBroken = error.category == ErrorKind::connectionLost || error.category == ErrorKind::timeout;
    // While the device is off the cable, its return starts the reconnection, not a failed command.
    if (!isBroken || recovering_.isRunning() || awaitsDevice_) return;
    if (state_ == LinkState::disconnecting || state_ == LinkState::disconnected) return;
    logRecovery("scheduled", "reason=" + error.code());
    async::detach(this, recover(), [this](const Problem &problem) { logRecovery("recover-failed", problem.logged()); });
}

QCoro::Task<> CameraCommandActor::ensureConnected() {
    if (shotIsOverdue_)
        throw CameraError("CAPTURE_BUSY", ErrorKind::busy, "open", true, "相机仍在处理上一张照片，请稍候再拍");
    if (recovering_.isRunning() || state_ == LinkState::error) {
        auto recovery = recover();
        co_await recovery; // after a slipped cable it has only ended the old session
    }
    // A caller who finds an opening under way waits for it as well, instead of returning before
    // the camera is usable.
    const bool isOpening = state_ == LinkState::connecting;
    if (state_ != LinkState::disconnected && state_ != LinkState::reconnecting && !isOpening) co_return;
    auto connection = connecting_.run([this] { return openSession(); });
    co_await connection;
}

QCoro::Task<> CameraCommandActor::openSession() {
    try {
        const QString key = body_.isEmpty() ? deviceKey_ : body_;
        // The new lease is taken before the old one is released, so the camera is held throughout
        // the change of key.
        leases_.acquire(key, owner(), hostKindOf(driver_.id()), true);
        if (key != leaseKey_) leases_.release(std::exchange(leaseKey_, key), owner());
        connection_ = CameraConnection{QUuid::createUuid().toString(QUuid::WithoutBraces), ++epoch_};
        setState(LinkState::connecting);
        auto opening = openNow(newContext());
        co_await opening;
    } catch (const std::exception &) {
        const CameraError problem = classify(std::current_exception(), "open");
        lastError_ = problem.text();
        freeIfGone();
        if (awaitsDevice_) {
            setState(LinkState::reconnecting);
            QTimer::singleShot(pauseAfter(1), this, &CameraCommandActor::welcomeBack); // it may be back already
        } else if (!recovering_.isRunning() && state_ != LinkState::disconnected) {
            setState(LinkState::error);
        }
        throw CameraError(problem);
    }
}

QCoro::Task<> CameraCommandActor::openNow(CommandContext context) {
    const Command command{"open", context, CommandKind::open, driver_.timeouts().open};
    auto opening = enqueue(command, [this] { return answerless(driver_.connectCamera(deviceKey_)); });
    co_await opening;
    // Execute has checked this already, but another connection may have begun before this
    // coroutine resumed.
    checkEpoch(context, "open");
    lastError_.clear();
    const bool hasGone = std::exchange(awaitsDevice_, false) && !isListed_; // such as from the Wi-Fi to the cable
    // Leaves alone a state that was changed while the camera was opening.
    if (state_ == LinkState::connecting) setState(LinkState::connected);
    if (hasGone) QTimer::singleShot(0, this, &CameraCommandActor::onLost);
}

QCoro::Task<> CameraCommandActor::prepareCapture() {
    requireConnected("prepareCapture");
    const Command command{"prepare", newContext(), CommandKind::prepareCapture, driver_.timeouts().prepare};
    auto preparing = enqueue(command, [this] { return answerless(warmUp()); });
    co_await preparing;
}

// The shot that follows tells what is wrong.
QCoro::Task<> CameraCommandActor::warmUp() {
    // A failure here ends as success for the queue and so starts no recovery. The time limit lies
    // outside and still applies.
    try {
        auto preparing = driver_.prepareCapture(deviceKey_);
        co_await preparing;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CameraCommandActor] ⚠️ prepareCapture 预热失败:" << error.what();
    }
}

QCoro::Task<QByteArray> CameraCommandActor::capture(ShotWish wish) {
    // While shot "a" runs, a press with "a" or without an id joins it, and one with "b" is
    // refused.
    if (shot_.isRunning() && !wish.id.isEmpty() && wish.id != shotId_)
        throw CameraError("CAPTURE_BUSY", ErrorKind::busy, "shutter", true,
                          "已有不同拍摄任务在途，禁止合并或重复释放快门");
    if (!shot_.isRunning()) {
        requireConnected("capture");
        CommandContext context = newContext();
        if (!wish.id.isEmpty()) context.requestId = wish.id;
        // The context, the wish and shotId_ carry one id, so that takeBack and photoCameLate name
        // the same shot.
        shotId_ = wish.id = context.requestId;
        const Command command{"capture", context, CommandKind::shutter, driver_.timeouts().capture};
        const Body body = [this, context, wish] { return captureNow(context, wish); };
        auto shot = shot_.run([this, command, body] { return enqueue(command, body); });
        co_return co_await shot;
    }
    writeOpLine({shotId_, deviceKey_, connection_ ? connection_->connectionId : QString(), epoch_,
                 driverToken(driver_.id()), "capture"},
                CommandKind::shutter, "merged", {}, "dup-trigger");
    auto shot = shot_.join();
    co_return co_await shot;
}

QCoro::Task<QByteArray> CameraCommandActor::captureNow(CommandContext context, ShotWish wish) {
    const auto end = qScopeGuard([this, context] {
        // Runs on failure too. After a timeout the epoch differs, so a late end cannot declare a
        // newer connection ready.
        if (context.epoch == epoch_ && state_ == LinkState::capturing) setState(LinkState::connected);
    });
    setState(LinkState::capturing);
    auto shot = driver_.capture(deviceKey_, wish);
    QByteArray photo = co_await shot;
    // Not awaited, so the photo does not wait for the live view.
    async::detach(this, driver_.resumeLiveView(deviceKey_), [](const Problem &) {}); // whoever shows it tries again
    co_return std::move(photo);
}

QCoro::Task<> CameraCommandActor::perform(QString name, std::chrono::milliseconds limit, Work work) {
    requireConnected(name);
    // The whole work is one turn under one limit, and without a kind it is logged with "-" as its
    // stage.
    auto turn = enqueue({name, newContext(), {}, limit}, [work] { return answerless(work()); });
    co_await turn;
}
