/*
 * Plays a body that is worked through properties: the program takes control, chooses a button, and
 * 0x100E presses it. Results come later, as focusState or as the news that whatIsNew() hands out.
 * The live picture is an object under a fixed handle, and one frame stays there until it is
 * deleted. What isn't special here goes on to ScriptedCamera::obey().
 */
#include "platform/scripted_cameras/scripted_makers.h"

namespace {

constexpr uint16_t liveSwitch = 0xD171, whoHasControl = 0xD207, button = 0xD208, focusState = 0xD209, news = 0xD212,
                   photosWaiting = 0xD20E;
constexpr int64_t computer = 2, halfPress = 0x0200, fullPress = 0x0304;
constexpr uint32_t livePicture = 0x80000001;
constexpr uint16_t accessDenied = 0x200F;

} // namespace

ScriptedFujifilm::ScriptedFujifilm(Setup setup)
    : ScriptedCamera({.vendorId = 0x04CB,
                      .productId = 0x02E4,
                      .extension = 0xE,
                      .maker = "FUJIFILM",
                      .model = "X-T4",
                      .operations = {0x1001, 0x1002, 0x1003, 0x1004, 0x1007, 0x1008, 0x1009, 0x100B, 0x100E, 0x1014,
                                     0x1015, 0x1016, 0x1018, setup.isOld ? uint16_t(0x101B) : uint16_t(0x101C)},
                      .events = {0x4002, 0x400D}},
                     std::move(setup)) {
    properties_ = {{0x5005, {PtpType::Uint16, 2, {2, 4, 6}}},
                   {0x500D, {PtpType::Uint32, 80, {40, 80, 160}}},
                   {0x500F, {PtpType::Uint32, 200, {160, 200, 400, 800}}},
                   {whoHasControl, {PtpType::Uint16, 1, {1, 2}}},
                   {button, {PtpType::Uint16, halfPress, {halfPress, fullPress, 4}}},
                   {focusState, {PtpType::Uint16, 1}}};
    // An older body switches live view with this property, 1 for on; a newer one starts it with
    // 0x101C.
    if (isOld()) properties_[liveSwitch] = {PtpType::Uint16, 2, {1, 2}};
}

ScriptedCamera::Answer ScriptedFujifilm::obey(const Request &request) {
    const uint32_t first = request.parameter(0);
    const bool isForLivePicture = first == livePicture;
    switch (request.operation) {
    case 0x100E:
        return press();
    case 0x101C:
        isLive_ = true;
        // 0x1018 must name the transaction that started live view, or it is refused.
        liveTransaction_ = request.transactionId;
        return {};
    case 0x1018:
        if (first != liveTransaction_) return {invalidParameter};
        isLive_ = false;
        return {};
    case 0x1015:
        if (first != news) break;
        return {PtpCode::Ok, whatIsNew()};
    case 0x1016: {
        const Answer answer = ScriptedCamera::obey(request);
        // Read back after the setting, so a refused value changes nothing. On a newer body
        // operator[] would create the property and any setting would end live view.
        if (isOld()) isLive_ = properties_[liveSwitch].current == 1;
        return answer;
    }
    case 0x1008:
        if (!isForLivePicture) break;
        // The frame is kept, so that the size told here fits the bytes fetched next.
        if (frame_.isEmpty()) frame_ = liveFrame();
        return frame_.isEmpty() ? Answer{invalidObject} : Answer{PtpCode::Ok, describe(File{frame_})};
    case 0x1009:
    case 0x101B:
        if (!isForLivePicture) break;
        // Without a frame described before, this one comes at once, whatever the frame rate.
        if (frame_.isEmpty()) frame_ = awaitedLiveFrame();
        return frame_.isEmpty() ? Answer{invalidObject} : give(frame_);
    case 0x100B:
        if (!isForLivePicture) break;
        frame_.clear();
        return {};
    default:
        break;
    }
    return ScriptedCamera::obey(request);
}

// A count, and each property that has changed with its value.
PtpBytes ScriptedFujifilm::whatIsNew() {
    // Asking clears the news, so a photo is told once: count 1, code 0xD20E, 32-bit value 1.
    // Otherwise the answer is the 16-bit count 0 alone.
    const bool hasPhoto = std::exchange(hasNewPhoto_, false);
    PtpBytes bytes;
    ptpAppend16(bytes, hasPhoto);
    if (!hasPhoto) return bytes;
    ptpAppend16(bytes, photosWaiting);
    ptpAppend32(bytes, 1);
    return bytes;
}

// Control starts at 1, so a press is denied until the program has set 2. Button value 4 is
// accepted and does nothing.
ScriptedCamera::Answer ScriptedFujifilm::press() {
    if (properties_[whoHasControl].current != computer) return {accessDenied};
    if (properties_[button].current == halfPress) {
        properties_[focusState].current = 1;
        // The fault is used up at the press; focusState stays 1 until the result, 2 for sharp or 3
        // for failed.
        const auto fault = nextFault(FakeEosFault::Focus);
        later(200, [this, fault] { properties_[focusState].current = fault ? 3 : 2; });
    } else if (properties_[button].current == fullPress) {
        shoot();
        // Added after the one in shoot(), with the same delay, so the files are stored before the
        // news of them.
        later(400, [this] { hasNewPhoto_ = true; });
    }
    return {};
}

// The next session must not begin with a frame of this one.
void ScriptedFujifilm::endSession() { frame_.clear(); }
