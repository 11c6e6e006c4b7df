#include "cameras/camera_command_actor.h"

// How CameraCommandActor mends its connection.

using namespace camera;

void CameraCommandActor::logRecovery(const QString &result, const QString &extra) const {
    writeOpLine({{}, deviceKey_, {}, {}, driverToken(host_->kind()), "recover"}, CommandKind::reconnect, result, {},
                extra);
}

std::chrono::milliseconds CameraCommandActor::pauseAfter(int attempt) const {
    const int step = std::min(attempt, 3);
    return timeouts_.retry * step * step;
}

void CameraCommandActor::onLost(const CameraError &error) {
    if (state_ == LinkState::disconnected || awaitsDevice_) return;
    lastError_ = error.message();
    awaitsDevice_ = true;
    attempts_ = 0;
    restoresPreview_ = frames_ != nullptr; // also when it was pulled during a shot
    const bool isInUse = state_ == LinkState::connected || state_ == LinkState::liveView ||
                         state_ == LinkState::capturing || state_ == LinkState::downloading;
    if (recovering_.isRunning() || !isInUse) return; // nothing to end first
    logRecovery("usb-lost", "err=" + error.code + " restorePreview=" + (restoresPreview_ ? "true" : "false"));
    async::detach(this, recovering_.run([this] { return followLoss(); }),
                  [this](const Problem &problem) { logRecovery("soft-failed", problem.logged()); });
}

QCoro::Task<> CameraCommandActor::followLoss() {
    auto beginning = beginRecovery();
    co_await beginning;
    if (!host_->keepsLeaseAcrossSoftRecovery()) leases_.release(deviceKey_, owner());
    retry_.start(0);
}

// It may take days until the camera is back, so nothing waits for that but a signal. Guests may use another one by
// then, and connecting takes that one's place: without a picture to restore, this one waits until somebody needs it.
void CameraCommandActor::reconnectWhenPresent() {
    if (!awaitsDevice_ || !host_->isPresent() || recovering_.isRunning() || connecting_.isRunning()) return;
    if (!restoresPreview_) {
        awaitsDevice_ = false;
        lastError_.clear();
        return setState(LinkState::disconnected);
    }
    async::detach(this, reconnect(), [this](const Problem &problem) {
        logRecovery("err:" + problem.logged(), QString("attempt=%1 mode=usb-soft").arg(++attempts_));
        retry_.start(pauseAfter(attempts_));
    });
}

QCoro::Task<> CameraCommandActor::reconnect() {
    auto opening = connecting_.run([this] { return openSession(); });
    co_await opening;
    logRecovery("ok", "mode=usb-soft");
    if (!std::exchange(restoresPreview_, false)) co_return;
    async::detach(this, startPreview(),
                  [this](const Problem &problem) { logRecovery("restore-preview-err", problem.logged()); });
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
    endPreview();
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
    setState(LinkState::error);
    throw CameraError("CLOSE_UNCONFIRMED", ErrorKind::connectionLost, "reconnect", true, problem);
}

QCoro::Task<> CameraCommandActor::closeOldSession(CommandContext old) {
    if (connection_) {
        const Command command{"close", old, CommandKind::disconnect, timeouts_.close, false, true};
        auto closing = enqueue(command, [this] { return answerless(host_->close()); });
        try {
            co_await closing;
        } catch (const std::exception &error) {
            if (awaitsDevice_) throw;
            logRecovery("ignored", QString("err=") + error.what()); // the rebuilding decides
        }
    }
    if (awaitsDevice_) co_return;
    const Command command{"rebuildHost", old, CommandKind::reconnect, timeouts_.rebuild, false, true};
    auto rebuilding = enqueue(command, [this] { return answerless(host_->rebuild()); });
    co_await rebuilding;
}

QCoro::Task<> CameraCommandActor::recoverNow() {
    auto beginning = beginRecovery();
    co_await beginning;
    leases_.release(deviceKey_, owner());
    for (int attempt = 1;; ++attempt) {
        QString problem;
        try {
            auto opening = openSession();
            co_await opening;
        } catch (const CameraError &error) {
            problem = error.code;
        }
        if (problem.isEmpty()) break;
        logRecovery("err:" + problem, QString("attempt=%1/3 mode=hard").arg(attempt));
        if (attempt == 3) {
            lastError_ = "自动重连耗尽(3 次)";
            setState(LinkState::error);
            if (awaitsDevice_) retry_.start(pauseAfter(++attempts_)); // it was pulled meanwhile, and may be back
            throw CameraError("RECONNECT_EXHAUSTED", ErrorKind::connectionLost, "reconnect", true,
                              "自动重连耗尽: " + deviceKey_);
        }
        setState(LinkState::reconnecting);
        const auto pause = pauseAfter(attempt);
        co_await QCoro::sleepFor(pause);
    }
    logRecovery("ok", "mode=hard");
}
