#pragma once

#include "base/async.h"
#include "platform/ptp_cameras/ptp_camera_device.h"
#include "runner/eos/eos_clock.h"

#include <QHash>

// The PTP sessions of the cameras on the cable, from the question to the answer. A camera that hangs answers late, and
// one whose cable was pulled never. Lives on the GUI thread.
class EosDeviceSessions {
public:
    using Log = std::function<void(const QString &line)>;
    EosDeviceSessions(EosClock clock, Log log) : clock_(clock), log_(std::move(log)) {}

    void open(const PtpCamera &camera);        // unless it is open, or opens already
    QCoro::Task<> awaitOpen(PtpCamera camera); // throws a Problem when it doesn't open
    QCoro::Task<> close(PtpCamera camera);     // throws a Problem when that was not confirmed
    bool has(const PtpCamera &camera) const { return openings_.contains(camera->uuid()); } // open, opening or refused
    void forget(const PtpCamera &camera) { openings_.remove(camera->uuid()); }
    void forgetAll() { openings_.clear(); }

private:
    struct Answer {
        QFuture<void> given;
        std::shared_ptr<std::optional<QString>> error; // nothing: it never answered; empty: it worked
        bool isGood() const { return given.isFinished() && *error == QString(); }
    };
    static Answer ask(const std::function<void(const PtpCameraDevice::Done &)> &request);
    QCoro::Task<> await(Answer answer, double seconds) const; // for that long at most

    const EosClock clock_;
    const Log log_;
    QHash<QString, Answer> openings_; // by camera
};
