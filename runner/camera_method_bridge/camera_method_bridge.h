#pragma once

#include "platform/channel/method_channel.h"

#include <QHash>

// The one entry through which the application drives the machine's cameras: the calls of "booth/camera/method", by
// name. It knows no camera itself: every family adds its own methods (see eos_camera_methods.h).
class CameraMethodBridge {
public:
    // Every method gives exactly one answer, at once or later. Arguments that are no map arrive as an empty one.
    using Method = std::function<void(const QVariantMap &arguments, const ChannelAnswer &answer)>;

    explicit CameraMethodBridge(MethodChannel &channel);
    ~CameraMethodBridge();
    Q_DISABLE_COPY(CameraMethodBridge)

    void add(const QString &name, Method method) { methods_.insert(name, std::move(method)); }

private:
    MethodChannel &channel_;
    QHash<QString, Method> methods_;
};

// Answers {"success": true} when the task ends, or an error with the failure's own message, and its own code if it has
// one.
void answerSuccess(QCoro::Task<> task, const ChannelAnswer &answer, const QString &errorCode);

// Answers the task's value, or such an error.
void answerValue(QCoro::Task<QVariant> task, const ChannelAnswer &answer, const QString &errorCode);
