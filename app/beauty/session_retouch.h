#pragma once

#include "beauty/beauty_service.h"
#include "beauty/beauty_settings.h"

// Gives a guest's shots their look while the session goes on. The shot itself is never at stake: it stands already, and
// where this fails or takes too long it stays as it is.
class SessionRetouch : public QObject {
    Q_OBJECT

public:
    SessionRetouch(BeautyService &beauty, const BeautySettings &settings,
                   std::chrono::milliseconds limit = EngineProcessor::usualLimit + std::chrono::seconds(5))
        : beauty_(beauty), settings_(settings), limit_(limit) {}

    PhotoLook look() const;  // as the operator wants it now
    void logSkipped() const; // why a shot stays as it is

    // The retouched photo, or the same bytes. Never throws.
    QCoro::Task<QByteArray> retouch(PhotoLook look, QByteArray jpeg);

    // The live picture leaves the engine alone meanwhile.
    bool isRunning() const { return running_ > 0; }

    // Wakes the engine up during the countdown, so that the first shot doesn't wait for it.
    void warm(const PhotoLook &look);

private:
    BeautyService &beauty_;
    const BeautySettings &settings_;
    const std::chrono::milliseconds limit_; // for one shot; leaves time for whoever stands in for the engine
    int running_ = 0;
};
