#pragma once

#include "beauty/beauty_service.h"
#include "beauty/beauty_settings.h"

// Retouches a guest's shots while the session goes on. The shot itself is never at stake: it stands already, and where
// this fails or takes too long it stays as it is.
class SessionRetouch : public QObject {
    Q_OBJECT

public:
    SessionRetouch(BeautyService &beauty, const BeautySettings &settings) : beauty_(beauty), settings_(settings) {}

    // Whether the operator wants shots retouched at all.
    bool isWanted() const;
    void logSkipped() const; // why a shot stays as it is

    // The retouched photo, or the same bytes. Never throws.
    QCoro::Task<QByteArray> retouch(QByteArray jpeg);

    // The live picture leaves the engine alone meanwhile.
    bool isRunning() const { return running_ > 0; }

    // Wakes the engine up during the countdown, so that the first shot doesn't wait for it.
    void warm();

private:
    BeautyService &beauty_;
    const BeautySettings &settings_;
    int running_ = 0;
};
