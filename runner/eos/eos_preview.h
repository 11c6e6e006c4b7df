#pragma once

#include "runner/eos/eos_session.h"
#include "runner/eos/ic_camera_profile.h"
#include "runner/eos/ic_canon_codes.h"

// What the GUI thread and the PTP queue both know of the live picture.
struct EosLiveState {
    std::atomic<quint64> revision = 0; // what began under an older one is not wanted any more
    std::atomic<bool> isLive = false;
    std::atomic<int> frames = 0;
};

// The live picture: switched on in the camera, then fetched frame by frame. Runs on the PTP queue only.
class EosPreview {
public:
    struct Setup {
        EosLink &link;
        EosLiveState &state;
        QString sampleFolder; // gets some frames for diagnostics; empty: none
        // Both are called on the queue.
        std::function<void(const QByteArray &jpeg)> frame;
        std::function<void(const QString &reason)> failed; // it has ended
    };
    EosPreview(EosSession &session, Setup setup) : session_(session), setup_(std::move(setup)) {}

    void start(const ICCameraCompatibilityProfile &profile, quint64 revision);
    void restore(); // some bodies leave live view when they shoot
    void switchOff();

    // How smoothly the picture goes on meanwhile.
    struct Flow {
        int frames = 0;
        double longestGap = 0;
        double lastAt = EosClock::now();
    };
    void watchFlow() { flow_ = {}; }
    const Flow &flow() const { return flow_; }

private:
    void switchOn();
    void awaitFirstFrame(quint64 revision);
    void requireWanted(quint64 revision) const;
    void schedulePull(double after);
    void pull();
    std::optional<double> judgeFrame(const EosLink::Reply &reply);
    std::optional<double> judgeFailure(const EosLink::Reply &reply);
    void deliver(const QByteArray &jpeg);
    void keepSample(const QByteArray &jpeg);
    void fail(const QString &reason);

    EosSession &session_;
    const Setup setup_;
    ICCameraCompatibilityProfile profile_;
    quint32 output_ = CanonLiveOutput::Computer; // brings the picture to us
    quint64 loop_ = 0;                           // pulls of an older loop end
    int failedPulls_ = 0;
    int emptyPulls_ = 0;
    Flow flow_;
};
