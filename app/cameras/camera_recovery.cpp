#include "cameras/camera_command_actor.h"
#include "cameras/core/camera_op_log.h"

// How CameraCommandActor mends its connection.

using namespace camera;

void CameraCommandActor::logRecovery(const QString &result, const QString &extra) const {
    writeOpLine({{}, deviceKey_, {}, {}, driverToken(driver_.id()), "recover"}, CommandKind::reconnect, result, {},
                extra);
}

std::chrono::milliseconds CameraCommandActor::pauseAfter(int attempt) const {
    const int step = std::min(attempt, 3);
    return driver_.timeouts().retry * step * step;
}

void CameraCommandActor::onLost() {
    if (state_ == LinkState::disconnected || state_ == LinkState::error) freeIfGone(); // else whatever runs does it
    if (state_ == LinkState::disconnected || awaitsDevice_) return;
    lastError_ = "相机已断开: " + deviceKey_;
    awaitsDevice_ = true;
    const bool isInUse = state_ == LinkState::connected || state_ == LinkState::capturing;
    if (recovering_.isRunning() || !isInUse) return; // nothing to end first
    logRecovery("usb-lost");
    async::detach(this, recovering_.run([this] { return followLoss(); }),
                  [this](const Problem &problem) { logRecovery("soft-failed", problem.logged()); });
}

// The same body may come back at another port or by another road, and another one on this cable.
void CameraCommandActor::freeIfGone() {
    if (awaitsDevice_ || !isListed_) leases_.release(leaseKey_, owner());
}

QCoro::Task<> CameraCommandActor::followLoss() {
    auto beginning = beginRecovery();
    co_await beginning;
    leases_.release(leaseKey_, owner());
    QTimer::singleShot(0, this, &CameraCommandActor::welcomeBack); // it may be back already
}

// It may take days until the camera is back, so nothing waits for that. Guests may use another one by then, and
// connecting takes that one's place: this one waits until somebody needs it.
void CameraCommandActor::welcomeBack() {
    if (!awaitsDevice_ || !isListed_ || recovering_.isRunning() || connecting_.isRunning()) return;
    awaitsDevice_ = false;
    lastError_.clear();
    setState(LinkState::disconnected);
}

QCoro::Task<> CameraCommandActor::recover() {
    auto recovery = recovering_.run([this] { return recoverNow(); });
    co_await recovery;
}

// Ends the old connection. As long as that is not confirmed, the lease stays: nobody else may take the camera.
QCoro::Task<> CameraCommandActor::beginRecovery() {
    logRecovery("start", awaitsDevice_ ? "mode=usb-soft" : "mode=hard");
    setState(LinkState::reconnecting);
    ++epoch_;
    const CommandContext old{newRequestId(), deviceKey_, connection_ ? connection_->connectionId : "rebuild", epoch_};
    QString problem;
    try {
        auto closing = closeOldSession(old);
        co_await closing;
    } catch (const std::exception &error) {
        problem = "旧会话关闭未确认，保留租约: " + QString::fromUtf8(error.what());
    }
    connection_.reset();
    if (problem.isEmpty()) co_return;
    lastError_ = problem;
    freeIfGone();
    setState(LinkState::error);
    throw CameraError("CLOSE_UNCONFIRMED", ErrorKind::connectionLost, "reconnect", true,
                      "相机没有响应，请重新插拔数据线", problem);
}

QCoro::Task<> CameraCommandActor::closeOldSession(CommandContext old) {
    if (connection_) {
        const Command command{"close", old, CommandKind::disconnect, driver_.timeouts().close, false, true};
        auto closing = enqueue(command, [this] { return answerless(driver_.disconnectCamera(deviceKey_)); });
        try {
            co_await closing;
        } catch (const std::exception &error) {
            if (awaitsDevice_) throw;
            logRecovery("ignored", QString("err=") + error.what()); // the rebuilding decides
        }
    }
    if (awaitsDevice_) co_return;
    const Command command{"rebuildHost", old, CommandKind::reconnect, driver_.timeouts().rebuild, false, true};
    auto rebuilding = enqueue(command, [this] { return answerless(driver_.rebuild(deviceKey_)); });
    co_await rebuilding;
}

QCoro::Task<> CameraCommandActor::recoverNow() {
    auto beginning = beginRecovery();
    co_await beginning;
    leases_.release(leaseKey_, owner());
    for (int attempt = 1;; ++attempt) {
        QString problem;
        try {
            auto opening = openSession();
            co_await opening;
        } catch (const CameraError &error) {
            problem = error.code();
        }
        if (problem.isEmpty()) break;
        logRecovery("err:" + problem, QString("attempt=%1/3 mode=hard").arg(attempt));
        if (attempt == 3) {
            lastError_ = "自动重连耗尽(3 次)";
            setState(LinkState::error);
            QTimer::singleShot(0, this, &CameraCommandActor::welcomeBack); // it was pulled meanwhile, and may be back
            throw CameraError("RECONNECT_EXHAUSTED", ErrorKind::connectionLost, "reconnect", true,
                              "相机无法重新连接，请检查电源和数据线", "自动重连耗尽: " + deviceKey_);
        }
        setState(LinkState::reconnecting);
        const auto pause = pauseAfter(attempt);
        co_await QCoro::sleepFor(pause);
    }
    logRecovery("ok", "mode=hard");
}
