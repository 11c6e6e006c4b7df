#pragma once

#include "ptp/ptp_session.h"

// A camera that is reached by the packets from before the published standard.
class OldNetworkSession : public PtpSession {
public:
    explicit OldNetworkSession(Link link) : PtpSession(std::move(link)) {}

    void startLiveView() override;
    std::optional<PtpBytes> liveFrame() override;
    void stopLiveView() override { isLive_ = false; }
};
