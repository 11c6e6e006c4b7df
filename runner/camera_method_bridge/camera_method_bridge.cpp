/*
 * Looks up each call's method by name and lets it answer, now or later. For methods that take
 * time, answerLater() awaits the task and turns its value or exception into the answer; it takes
 * its parameters by value, because the caller's references may be gone once the coroutine
 * suspends.
 */
#include "runner/camera_method_bridge/camera_method_bridge.h"

CameraMethodBridge::CameraMethodBridge(MethodChannel &channel) : channel_(channel) {
    channel.setHandler([this](const QString &name, const QVariant &arguments, const ChannelAnswer &answer) {
        const auto method = methods_.find(name);
        if (method == methods_.end()) return answer.notImplemented();
        (*method)(arguments.toMap(), answer);
    });
}

// The handler holds this, so it must leave the channel before methods_ is destroyed.
CameraMethodBridge::~CameraMethodBridge() { channel_.setHandler({}); }

// Counted as running work, like everything that the program's end must wait for.
static QCoro::Task<> answerLater(QCoro::Task<QVariant> task, ChannelAnswer answer, QString errorCode) {
    const async::Running running;
    try {
        answer.value(co_await task);
    } catch (const Problem &problem) {
        qWarning().noquote() << "[CameraMethodBridge]" << errorCode << problem.logged(); // the answer has no reason
        // A Problem's own code wins over the method's general one.
        answer.error(problem.code().isEmpty() ? errorCode : problem.code(), problem.text());
    } catch (const std::exception &error) {
        answer.error(errorCode, QString::fromUtf8(error.what()));
    }
}

static QCoro::Task<QVariant> thenSuccess(QCoro::Task<> task) {
    co_await task;
    co_return QVariantMap{{"success", true}};
}

void answerValue(QCoro::Task<QVariant> task, const ChannelAnswer &answer, const QString &errorCode) {
    answerLater(std::move(task), answer, errorCode);
}

void answerSuccess(QCoro::Task<> task, const ChannelAnswer &answer, const QString &errorCode) {
    answerLater(thenSuccess(std::move(task)), answer, errorCode);
}
