#include "cameras/camera_command_actor.h"

#include <QUuid>

// The queue and the operations. How a connection is mended is in camera_recovery.cpp.

using namespace camera;

namespace {

// False when the limit passed first.
QCoro::Task<bool> endsWithin(QFuture<QByteArray> running, std::chrono::milliseconds limit) {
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

QCoro::Task<QByteArray> CameraCommandActor::answerless(QCoro::Task<> task) {
    co_await task;
    co_return QByteArray();
}

CameraCommandActor::CameraCommandActor(QString deviceKey, std::unique_ptr<CameraHost> host, HostLease &leases,
                                       CameraTimeouts timeouts)
    : deviceKey_(std::move(deviceKey)), host_(std::move(host)), leases_(leases), timeouts_(timeouts) {
    connect(host_.get(), &CameraHost::lost, this, &CameraCommandActor::onLost);
    connect(host_.get(), &CameraHost::found, this, &CameraCommandActor::reconnectWhenPresent);
    retry_.setSingleShot(true);
    connect(&retry_, &QTimer::timeout, this, &CameraCommandActor::reconnectWhenPresent);
}

void CameraCommandActor::setState(LinkState state) {
    if (state == state_) return;
    state_ = state;
    emit stateChanged(state);
}

CameraError CameraCommandActor::refusal(const QString &operation) const {
    return {"INVALID_STATE", ErrorKind::protocol, operation, false,
            "状态 " + nameOf(state_) + " 不允许 " + operation + ": " + deviceKey_};
}

void CameraCommandActor::checkEpoch(const CommandContext &context, const QString &command) const {
    if (context.epoch != epoch_)
        throw CameraError("STALE_EPOCH", ErrorKind::protocol, command, false,
                          "连接已更换，迟到结果拒收: " + deviceKey_ + "/" + command);
}

CommandContext CameraCommandActor::newContext() const {
    if (!connection_)
        throw CameraError("NOT_CONNECTED", ErrorKind::connectionLost, "open", true, "设备未连接: " + deviceKey_);
    return {newRequestId(), deviceKey_, connection_->connectionId, connection_->epoch};
}

QCoro::Task<QByteArray> CameraCommandActor::enqueue(Command command, Body body) {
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
        {context.requestId, deviceKey_, context.connectionId, context.epoch, driverToken(host_->kind()), command.name},
        command.kind);
    std::optional<async::Shared<QByteArray>> running;
    std::optional<CameraError> problem;
    try {
        if (command.checksEpoch) checkEpoch(context, command.name);
        leases_.checkHeld(deviceKey_, owner());
        running.emplace(body());
        auto ending = outcome(command, running->future());
        QByteArray answer = co_await ending;
        if (command.checksEpoch) checkEpoch(context, command.name);
        timer.ok();
        result->addResult(answer);
    } catch (const std::exception &) {
        const QString stage = command.kind ? nameOf(*command.kind) : "-";
        problem = classify(std::current_exception(), stage, deviceKey_);
        if (awaitsDevice_) // whatever the cable's end looked like from below
            problem.emplace("DEVICE_LOST", ErrorKind::connectionLost, stage, true, "相机已断开，接回后会自动恢复");
        timer.failed(std::make_exception_ptr(*problem));
        result->setException(std::make_exception_ptr(*problem));
    }
    result->finish();
    if (problem) considerRecovery(*problem);
    if (!running) co_return;
    QFuture<QByteArray> settled = running->future(); // also when nobody waits for it any more
    try {
        co_await settled;
    } catch (const std::exception &) {
    }
}

QCoro::Task<QByteArray> CameraCommandActor::outcome(Command command, QFuture<QByteArray> running) {
    auto ending = endsWithin(running, command.limit);
    if (!co_await ending) {
        lastError_ = command.name + " 超时，等待底层操作结束，禁止并发重试";
        if (command.checksEpoch && command.context.epoch == epoch_) ++epoch_;
        if (!command.drains) throw async::TimedOut("操作超时，请重试");
        setState(LinkState::error);
    }
    co_return co_await running;
}

void CameraCommandActor::considerRecovery(const CameraError &error) {
    const bool isBroken = error.category == ErrorKind::connectionLost || error.category == ErrorKind::timeout;
    if (!isBroken || recovering_.isRunning() || awaitsDevice_) return;
    if (state_ == LinkState::disconnecting || state_ == LinkState::disconnected) return;
    logRecovery("scheduled", "reason=" + error.code);
    async::detach(this, recover(), [this](const Problem &problem) { logRecovery("recover-failed", problem.logged()); });
}

QCoro::Task<> CameraCommandActor::ensureConnected() {
    if (recovering_.isRunning() || state_ == LinkState::error) {
        auto recovery = recover();
        co_await recovery; // after a slipped cable it has only ended the old session
    }
    if (state_ == LinkState::disconnecting) throw CameraError(refusal("connect"));
    const bool isOpening = state_ == LinkState::scanning || state_ == LinkState::connecting;
    if (state_ != LinkState::disconnected && state_ != LinkState::reconnecting && !isOpening) co_return;
    auto connection = connecting_.run([this] { return openSession(); });
    co_await connection;
}

QCoro::Task<> CameraCommandActor::openSession() {
    if (state_ == LinkState::disconnecting) throw CameraError(refusal("connect"));
    try {
        leases_.acquire(deviceKey_, owner(), hostKindOf(host_->kind()), true);
        connection_ = CameraConnection{QUuid::createUuid().toString(QUuid::WithoutBraces), ++epoch_};
        setState(LinkState::connecting);
        auto opening = openNow(newContext());
        co_await opening;
    } catch (const std::exception &) {
        const CameraError problem = classify(std::current_exception(), "open", deviceKey_);
        lastError_ = problem.message();
        if (awaitsDevice_) {
            setState(LinkState::reconnecting);
            retry_.start(pauseAfter(1)); // it may be back already
        } else if (!recovering_.isRunning() && state_ != LinkState::disconnected) {
            setState(LinkState::error);
        }
        throw CameraError(problem);
    }
}

QCoro::Task<> CameraCommandActor::openNow(CommandContext context) {
    const Command command{"open", context, CommandKind::open, timeouts_.open};
    auto opening = enqueue(command, [this] { return answerless(host_->open()); });
    co_await opening;
    checkEpoch(context, "open");
    lastError_.clear();
    awaitsDevice_ = false;
    if (state_ == LinkState::connecting) setState(LinkState::connected);
}

QCoro::Task<> CameraCommandActor::startPreview() {
    if (state_ == LinkState::liveView) co_return;
    if (!startingPreview_.isRunning() && state_ != LinkState::connected) throw CameraError(refusal("startPreview"));
    auto start = startingPreview_.run([this] { return restorePreview(); });
    co_await start;
}

QCoro::Task<> CameraCommandActor::restorePreview() {
    const CommandContext context = newContext();
    const int preview = ++preview_;
    const Command command{"lvstart", context, CommandKind::startPreview, timeouts_.previewStart};
    auto start = enqueue(command, [this, context, preview] { return startPreviewNow(context, preview); });
    co_await start;
}

QCoro::Task<QByteArray> CameraCommandActor::startPreviewNow(CommandContext context, int preview) {
    if (preview != preview_)
        throw CameraError("STALE_EPOCH", ErrorKind::protocol, "startPreview", false,
                          "连接已更换，迟到结果拒收: " + deviceKey_ + "/lvstart");
    const auto isCurrent = [this, context, preview] { return context.epoch == epoch_ && preview == preview_; };
    firstFrame_ = std::make_shared<QPromise<void>>();
    firstFrame_->start();
    const auto runs = [this, isCurrent] {
        if (!isCurrent() || !firstFrame_) return;
        setState(LinkState::liveView);
        settleFirstFrame();
    };
    frames_ = host_->startPreview();
    LiveFrames *frames = frames_.get();
    connect(frames, &LiveFrames::started, this, runs);
    connect(frames, &LiveFrames::frame, this, [runs](const QByteArray &jpeg) {
        if (!jpeg.isEmpty()) runs();
    });
    const auto ends = [this, isCurrent](const QString &problem) {
        if (isCurrent()) previewEnded(problem);
    };
    connect(frames, &LiveFrames::failed, this, ends);
    connect(frames, &LiveFrames::ended, this, [ends] { ends("预览在首帧前结束"); });
    connect(frames, &LiveFrames::takenOver, this, [ends] { ends("预览已切换到另一台相机"); });

    // Ends by itself: a command's body must never hold up the queue for ever.
    const auto first = [](QFuture<void> frame) -> QCoro::Task<> { co_await frame; };
    auto waiting = async::withTimeout(first(firstFrame_->future()), timeouts_.previewStart);
    try {
        co_await waiting;
    } catch (const std::exception &) {
        if (isCurrent()) endPreview();
        throw;
    }
    co_return QByteArray();
}

void CameraCommandActor::settleFirstFrame(const std::exception_ptr &problem) {
    const auto waiting = std::exchange(firstFrame_, nullptr);
    if (!waiting) return;
    if (problem) waiting->setException(problem);
    waiting->finish();
}

void CameraCommandActor::previewEnded(const QString &problem) {
    if (firstFrame_) lastError_ = problem;
    settleFirstFrame(std::make_exception_ptr(std::runtime_error(problem.toStdString())));
    endPreview();
    if (state_ == LinkState::liveView) setState(LinkState::connected);
}

void CameraCommandActor::endPreview() {
    ++preview_;
    settleFirstFrame(std::make_exception_ptr(CameraError("STALE_EPOCH", ErrorKind::protocol, "startPreview", false,
                                                         "连接已更换，迟到结果拒收: " + deviceKey_ + "/lvstart")));
    if (!frames_) return;
    frames_->disconnect(this);
    frames_.release()->deleteLater(); // it may be calling us
}

QCoro::Task<> CameraCommandActor::stopPreview() {
    if (state_ != LinkState::liveView && !startingPreview_.isRunning()) co_return;
    const CommandContext context = newContext();
    endPreview();
    const Command command{"lvstop", context, {}, timeouts_.previewStop};
    auto stop = enqueue(command, [this, context] { return stopPreviewNow(context); });
    co_await stop;
}

QCoro::Task<QByteArray> CameraCommandActor::stopPreviewNow(CommandContext context) {
    auto stop = host_->stopPreview();
    co_await stop;
    checkEpoch(context, "lvstop");
    if (state_ == LinkState::liveView) setState(LinkState::connected);
    co_return QByteArray();
}

QCoro::Task<> CameraCommandActor::prepareCapture() {
    if (state_ != LinkState::connected && state_ != LinkState::liveView) throw CameraError(refusal("prepareCapture"));
    const CommandContext context = newContext();
    const Command command{"prepare", context, CommandKind::prepareCapture, timeouts_.prepare};
    auto warmUp = enqueue(command, [this, context] { return answerless(host_->prepare(context)); });
    co_await warmUp;
}

QCoro::Task<QByteArray> CameraCommandActor::capture(QString triggerId) {
    if (shot_.isRunning() && !triggerId.isEmpty() && triggerId != shotId_)
        throw CameraError("CAPTURE_BUSY", ErrorKind::busy, "shutter", true,
                          "已有不同拍摄任务在途，禁止合并或重复释放快门");
    if (!shot_.isRunning()) {
        if (state_ != LinkState::connected && state_ != LinkState::liveView) throw CameraError(refusal("capture"));
        CommandContext context = newContext();
        if (!triggerId.isEmpty()) context.requestId = triggerId;
        shotId_ = context.requestId;
        const Command command{"capture", context, CommandKind::shutter, timeouts_.capture};
        const Body body = [this, context, hadPreview = state_ == LinkState::liveView] {
            return captureNow(context, hadPreview);
        };
        auto shot = shot_.run([this, command, body] { return enqueue(command, body); });
        co_return co_await shot;
    }
    writeOpLine({shotId_, deviceKey_, connection_ ? connection_->connectionId : QString(), epoch_,
                 driverToken(host_->kind()), "capture"},
                CommandKind::shutter, "merged", {}, "dup-trigger");
    auto shot = shot_.join();
    co_return co_await shot;
}

QCoro::Task<QByteArray> CameraCommandActor::captureNow(CommandContext context, bool hadPreview) {
    const auto end = qScopeGuard([this, context] {
        if (context.epoch != epoch_ || state_ != LinkState::capturing) return;
        setState(frames_ ? LinkState::liveView : LinkState::connected); // the stream goes on beside a shot
    });
    setState(LinkState::capturing);
    auto shot = host_->capture(context);
    QByteArray photo = co_await shot;
    checkEpoch(context, "capture");
    if (hadPreview && !frames_) { // unless the camera ended it
        setState(LinkState::connected);
        async::detach(this, startPreview(), [this, context](const Problem &problem) {
            if (context.epoch == epoch_) lastError_ = "成片已接收，预览尚未恢复: " + problem.logged();
        });
    }
    co_return std::move(photo);
}
