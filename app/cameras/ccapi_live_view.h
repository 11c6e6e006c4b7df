#pragma once

#include "cameras/ccapi_client.h"
#include "ptp/live_audience.h"

#include <QElapsedTimer>
#include <QTimer>

// The live picture of one Canon body on the Wi-Fi, for all who watch it. The camera gives one frame for each question:
// the next one is asked when the last has come, at most 30 times a second.
class CcapiLiveView : public QObject {
public:
    CcapiLiveView(CcapiClient &camera, const QString &deviceKey);

    std::unique_ptr<LiveFrames> watch() { return audience_.admit(deviceKey_); }
    void pause(bool on);      // while it takes a photo, it needs the Wi-Fi for that
    QCoro::Task<> switchOn(); // ends when the camera has nothing else to do

private:
    void goOn();
    QCoro::Task<> step();
    QCoro::Task<> fetch();
    QCoro::Task<> switchOff();
    void fail(const Problem &problem);

    CcapiClient &camera_;
    const QString deviceKey_;
    LiveAudience audience_;
    QTimer next_;
    QElapsedTimer sinceFrame_;
    bool isAsking_ = false, isOn_ = false, isPaused_ = false;
};
