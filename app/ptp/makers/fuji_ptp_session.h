#pragma once

#include "ptp/ptp_session.h"

// A Fujifilm obeys the computer only while it has control, and shows itself live in one long capture.
class FujiPtpSession : public PtpSession {
public:
    explicit FujiPtpSession(Link link) : PtpSession(std::move(link)) {}

    void startLiveView() override;
    void stopLiveView() override;
    std::optional<PtpBytes> liveFrame() override;
    void fire() override;

private:
    void takeControl() override;
    void giveControlBack() override;
    void press(uint16_t button);
    bool focus();

    // Earlier bodies have a switch in place of the long capture.
    const bool hasLiveCapture_ = info().offers(PtpCommand::InitiateOpenCapture);
    uint32_t liveTransaction_ = 0;
};
