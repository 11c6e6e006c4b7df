/*
 * Starts live view and fetches its frames one by one; stopping sends nothing to the camera.
 */
#include "ptp/makers/old_network_session.h"

using namespace std::chrono_literals;

void OldNetworkSession::startLiveView() {
    constexpr uint16_t start = 0x101B, alreadyStarted = 0x2008;
    const auto answer = transact({.code = start, .limit = 4s});
    // A live view that already runs is as good as a started one.
    if (answer.code != alreadyStarted) require(answer, "StartLiveView 失败");
    isLive_ = true;
}

std::optional<PtpBytes> OldNetworkSession::liveFrame() {
    constexpr uint16_t nextFrame = 0x101D;
    if (!isLive_) return {};
    return frameIn(transactOnce({.code = nextFrame, .limit = 2s}));
}
