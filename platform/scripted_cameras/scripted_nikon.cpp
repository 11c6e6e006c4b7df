/*
 * Plays a camera whose focus drive and live view take time: the command is answered at once, and
 * the host polls isReady until the camera is no longer busy. obey() handles the maker's own
 * operations and hands the others to ScriptedCamera. What one request leaves for the next is in
 * isBusy_, outcome_ and isLive_.
 */
#include "platform/scripted_cameras/scripted_makers.h"

namespace {

constexpr uint16_t driveFocus = 0x90C1, isReady = 0x90C8, liveOn = 0x9201, liveOff = 0x9202, liveImage = 0x9203;
constexpr uint16_t outOfFocus = 0xA002, notLive = 0xA00B;
constexpr uint16_t liveStatus = 0xD1A2;

} // namespace

ScriptedNikon::ScriptedNikon(Setup setup)
    : ScriptedCamera({.vendorId = 0x04B0,
                      .productId = 0x0443,
                      .extension = 0xA,
                      .maker = "Nikon Corporation",
                      .model = "Z 6",
                      .operations = {0x1001, 0x1002, 0x1003, 0x1004, 0x1007, 0x1008, 0x1009, 0x100B, 0x100E, 0x1014,
                                     0x1015, 0x1016, driveFocus, isReady, liveOn, liveOff, liveImage},
                      .events = {0x4002, 0x400A, 0x400D}},
                     std::move(setup)) {
    properties_ = {{0x5005, {PtpType::Uint16, 2, {2, 4, 5, 6}}},
                   {0x5007, {PtpType::Uint16, 400, {280, 400, 560, 800}}},
                   {0x500D, {PtpType::Uint32, 80, {10, 40, 80, 160}}},
                   {0x500F, {PtpType::Uint16, 200, {100, 200, 400, 800, 1600}}},
                   {liveStatus, {PtpType::Uint8, 0}}};
}

ScriptedCamera::Answer ScriptedNikon::obey(const Request &request) {
    switch (request.operation) {
    case driveFocus: {
        const auto fault = nextFault(FakeEosFault::Focus);
        // The command itself still answers Ok. After a focus fault, isReady says DeviceBusy until
        // the delayed call has run, then outOfFocus once, then Ok again.
        outcome_ = fault ? outOfFocus : PtpCode::Ok;
        isBusy_ = true;
        later(200, [this] { isBusy_ = false; });
        return {};
    }
    case isReady:
        return {isBusy_ ? PtpCode::DeviceBusy : std::exchange(outcome_, PtpCode::Ok)};
    case liveOn:
        isBusy_ = true;
        later(100, [this] { isBusy_ = false; });
        [[fallthrough]];
    case liveOff:
        isLive_ = request.operation == liveOn;
        properties_[liveStatus].current = isLive_;
        return {};
    case liveImage:
        // Asked before the busy mark, so a liveOff during the start delay gives notLive at once.
        if (!isLive_) return {notLive};
        return isBusy_ ? Answer{PtpCode::DeviceBusy} : giveLiveFrame(384);
    default:
        return ScriptedCamera::obey(request);
    }
}

// A session can end before the delayed call has cleared the mark.
void ScriptedNikon::endSession() { isBusy_ = false; }
