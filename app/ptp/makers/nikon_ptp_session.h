/*
 * Replaces live view and autofocus of the base session, and leaves taking a photo to it.
 */
#pragma once

#include "ptp/ptp_session.h"

class NikonPtpSession : public PtpSession {
public:
    explicit NikonPtpSession(Link link) : PtpSession(std::move(link)) {}

    void startLiveView() override;
    void stopLiveView() override;
    std::optional<PtpBytes> liveFrame() override;
    bool autoFocus() override { return driveNikonAutofocus(); }

private:
    bool driveNikonAutofocus();
};
