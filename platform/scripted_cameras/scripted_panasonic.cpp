/*
 * Plays a camera with one operation for the shutter and one for switching live view, both steered
 * by their first parameter. A value they don't know is refused with invalidParameter and changes
 * nothing. Requests for other operations go on to ScriptedCamera::obey().
 */
#include "platform/scripted_cameras/scripted_makers.h"

namespace {

constexpr uint16_t shutter = 0x9404, switchLiveView = 0x9412, liveImage = 0x9706;
constexpr uint32_t singleShot = 0x3000011, liveOn = 0x0D000010, liveOff = 0x0D000011;
constexpr uint16_t notLive = 0x200F;

} // namespace

ScriptedPanasonic::ScriptedPanasonic(Setup setup)
    : ScriptedCamera({.vendorId = 0x04DA,
                      .productId = 0x2382,
                      .extension = 0x1C,
                      .maker = "Panasonic",
                      .model = "DC-GH5",
                      .operations = {0x1001, 0x1002, 0x1003, 0x1004, 0x1007, 0x1008, 0x1009, 0x100B, 0x1014, 0x1015,
                                     0x1016, shutter, switchLiveView, liveImage},
                      .events = {0xC108}},
                     std::move(setup)) {
    newObject_ = 0xC108;
    properties_ = {{0x500F, {PtpType::Uint16, 200, {200, 400, 800}}}};
}

ScriptedCamera::Answer ScriptedPanasonic::obey(const Request &request) {
    const uint32_t first = request.parameter(0);
    switch (request.operation) {
    case shutter:
        // Old and newer bodies refuse each other's value: a 1 sent to a newer one takes no photo,
        // nor does singleShot sent to an old one.
        if (first != (isOld() ? 1 : singleShot)) return {invalidParameter};
        shoot();
        return {};
    case switchLiveView:
        if (first != liveOn && first != liveOff) return {invalidParameter};
        // Only two values get this far, so whatever is not liveOn switches off.
        isLive_ = first == liveOn;
        return {};
    case liveImage:
        return giveLiveFrame(180, notLive);
    default:
        return ScriptedCamera::obey(request);
    }
}
