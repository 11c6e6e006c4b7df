/*
 * Switches a Panasonic's live view, fetches its frames and releases the shutter by the maker's
 * commands. The live flag is set only after the camera agreed, and falls before it is told to
 * stop.
 */
#include "ptp/makers/panasonic_ptp_session.h"

using namespace std::chrono_literals;

namespace {

constexpr uint16_t shutter = 0x9404, switchLiveView = 0x9412, getLiveFrame = 0x9706;
constexpr uint32_t singleShot = 0x3000011, singleShotOfOthers = 1;
constexpr uint32_t liveOn = 0x0D000010, liveOff = 0x0D000011, liveImage = 0x0D800011;

} // namespace

void PanasonicPtpSession::startLiveView() {
    if (isLive_) return;
    require(transact({.code = switchLiveView, .parameters = {liveOn}, .limit = 4s}), "Panasonic LiveView");
    isLive_ = true;
}

void PanasonicPtpSession::stopLiveView() {
    if (!std::exchange(isLive_, false)) return;
    transactOnce({.code = switchLiveView, .parameters = {liveOff}});
    pause(afterLiveView);
}

std::optional<PtpBytes> PanasonicPtpSession::liveFrame() {
    if (!isLive_) return {};
    return frameIn(transactOnce({.code = getLiveFrame, .parameters = {liveImage}, .limit = 2s}));
}

void PanasonicPtpSession::fire() {
    const auto press = [this](uint32_t how) {
        return transact({.code = shutter, .parameters = {how}, .limit = 8s}, whileItWorks);
    };
    constexpr uint16_t unknownParameter = 0x201D, parameterNotSupported = 0x2006;
    auto answer = press(singleShot);
    // The second number is tried only if the first was refused as a parameter. If the command
    // itself is unknown, the standard capture takes over; what else fails is reported.
    if (answer.code == unknownParameter || answer.code == parameterNotSupported) answer = press(singleShotOfOthers);
    if (answer.code == PtpCode::OperationNotSupported) return PtpSession::fire();
    require(answer, "释放快门");
}
