/*
 * Replaces live view and shooting of the base session; autofocus isn't overridden here.
 */
#pragma once

#include "ptp/ptp_session.h"

class PanasonicPtpSession : public PtpSession {
public:
    explicit PanasonicPtpSession(Link link) : PtpSession(std::move(link)) {}

    void startLiveView() override;
    void stopLiveView() override;
    std::optional<PtpBytes> liveFrame() override;
    void fire() override;
};
