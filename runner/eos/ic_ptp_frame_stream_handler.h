#pragma once

#include <QVariant>

class EventChannel;
class ICPtpLiveView;

// Carries live frames and events of the cameras to the application while it listens on "booth/camera/icc_lv".
class ICPtpFrameStreamHandler {
public:
    ICPtpFrameStreamHandler(ICPtpLiveView &cameras, EventChannel &channel);
    ~ICPtpFrameStreamHandler();
    Q_DISABLE_COPY(ICPtpFrameStreamHandler)

private:
    void listen();
    void cancel();
    void forwardEvent(const QString &name, const QVariantMap &payload);

    ICPtpLiveView &cameras_;
    EventChannel &channel_;
};
