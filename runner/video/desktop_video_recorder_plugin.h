#pragma once

#include "runner/video/desktop_video_writer.h"

#include <QVariantMap>

class MethodChannel;

// Answers "booth/video/method", through which the application records videos. Each call is answered when its work is
// done, so whoever sends a picture after the answer to the last one never sends too many. A picture's bytes must stay
// until then.
class DesktopVideoRecorderPlugin {
public:
    DesktopVideoRecorderPlugin(MethodChannel &channel, Microphones &microphones, const QString &folder);

private:
    using Work = std::function<QVariant()>;

    Work workFor(const QString &method, const QVariantMap &arguments);
    QVariant addFrame(const QVariantMap &frame, DesktopVideoWriter::Clock::time_point time);
    QVariant listMicrophones();

    Microphones &microphones_;
    DesktopVideoWriter writer_;
};
