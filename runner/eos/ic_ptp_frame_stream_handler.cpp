/*
 * Joins the live view's two callbacks to the event channel. Listening sets them and cancelling
 * clears them, so nothing is forwarded in between. Frames go out at once, while events take a turn
 * through the event loop and carry the epoch in which they arose.
 */
#include "runner/eos/ic_ptp_frame_stream_handler.h"

#include "platform/channel/event_channel.h"
#include "runner/eos/ic_ptp_live_view.h"

ICPtpFrameStreamHandler::ICPtpFrameStreamHandler(ICPtpLiveView &cameras, EventChannel &channel)
    : cameras_(cameras), channel_(channel) {
    channel.setSource({.listen = [this](const QVariant &) { listen(); }, .cancel = [this] { cancel(); }});
}

ICPtpFrameStreamHandler::~ICPtpFrameStreamHandler() {
    // The channel's source holds lambdas with this object's pointer, and so do the callbacks that
    // cancel() clears; both must be gone before the object is.
    channel_.setSource({});
    cancel();
}

void ICPtpFrameStreamHandler::listen() {
    ICCameraLog::console("📷 [ICPtp] 帧流通道已监听");
    cameras_.onFrame = [this](const QByteArray &jpeg) { channel_.send(jpeg); };
    cameras_.onEvent = [this](const QString &name, const QVariantMap &payload) { forwardEvent(name, payload); };
    cameras_.replayRecentFrame();
}

void ICPtpFrameStreamHandler::cancel() {
    ICCameraLog::console("📷 [ICPtp] 帧流通道已取消");
    cameras_.onFrame = {};
    cameras_.onEvent = {};
}

// A turn later, and only if its session still lasts; but a photo counts whatever became of that.
void ICPtpFrameStreamHandler::forwardEvent(const QString &name, const QVariantMap &payload) {
    const quint64 epoch = cameras_.generation();
    QVariantMap event{{"event", name}, {"epoch", qint64(epoch)}};
    // On equal keys the payload wins over the name and epoch set above.
    event.insert(payload);
    const bool isPhoto = name == "iccPhotoRescued";
    // Captures the two references and not this, as the handler may be gone when the queued call
    // runs.
    const auto deliver = [&cameras = cameras_, &channel = channel_, event, epoch, isPhoto] {
        if (isPhoto || cameras.generation() == epoch) channel.send(event);
    };
    QMetaObject::invokeMethod(&cameras_, deliver, Qt::QueuedConnection);
}
