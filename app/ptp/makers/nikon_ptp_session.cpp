/*
 * Switches a Nikon's live view on and off, fetches its frames and drives its autofocus by the
 * maker's own commands. Frames are asked for only between a successful start and the stop.
 */
#include "ptp/makers/nikon_ptp_session.h"

using namespace std::chrono_literals;

namespace {

constexpr uint16_t driveFocus = 0x90C1;
constexpr uint16_t liveViewOn = 0x9201, liveViewOff = 0x9202, getLiveFrame = 0x9203;
constexpr uint32_t liveObject = 0xFFFF8001; // of older bodies

} // namespace

void NikonPtpSession::startLiveView() {
    if (isLive_) return;
    require(transact({.code = liveViewOn, .limit = 4s}), "Nikon StartLiveView");
    isLive_ = true;
}

void NikonPtpSession::stopLiveView() {
    // The flag falls first, so a second stop sends nothing and doesn't pause.
    if (!std::exchange(isLive_, false)) return;
    transactOnce({.code = liveViewOff});
    pause(afterLiveView);
}

std::optional<PtpBytes> NikonPtpSession::liveFrame() {
    if (!isLive_) return {};
    auto answer = transactOnce({.code = getLiveFrame, .limit = 2s});
    // Only an unknown command leads to the object of older bodies; other failures go to frameIn as
    // they are.
    if (answer.code == PtpCode::OperationNotSupported)
        answer =
            transactOnce({.code = PtpCommand::GetPartialObject, .parameters = {liveObject, 0, 0x40000}, .limit = 2s});
    return frameIn(std::move(answer));
}

// The camera goes on by itself, and shows its live picture meanwhile.
bool NikonPtpSession::driveNikonAutofocus() {
    constexpr int busyRetries = 2;
    return transact({.code = driveFocus, .limit = 5s}, busyRetries).code == PtpCode::Ok;
}
