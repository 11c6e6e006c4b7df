/*
 * Works a Fujifilm through its properties: control, shutter button and focus state are read or
 * written there, and the base class's fire carries out each press. A shot is a half press, a wait
 * for the focus, then a full press. Live frames are one object that is asked about, fetched and
 * deleted again and again.
 */
#include "ptp/makers/fuji_ptp_session.h"

using namespace std::chrono_literals;

namespace {

constexpr uint16_t liveSwitch = 0xD171, whoHasControl = 0xD207, button = 0xD208, focusState = 0xD209;
constexpr int64_t camera = 1, computer = 2;
constexpr int64_t liveOn = 1, liveOff = 2;
constexpr uint16_t halfPress = 0x0200, fullPress = 0x0304;
constexpr uint64_t focusing = 1, focused = 2;
constexpr uint32_t liveObject = 0x80000001;

} // namespace

void FujiPtpSession::takeControl() { setProperty(whoHasControl, computer); }
void FujiPtpSession::giveControlBack() { setProperty(whoHasControl, camera); }

void FujiPtpSession::startLiveView() {
    if (isLive_) return;
    if (hasLiveCapture_)
        require(transact({.code = PtpCommand::InitiateOpenCapture, .parameters = {0, 0}, .limit = 4s}),
                "Fuji LiveView");
    else
        setProperty(liveSwitch, liveOn);
    // Read directly after the opening, before another transaction takes its place;
    // TerminateOpenCapture must name the one that opened the capture.
    liveTransaction_ = lastTransaction();
    isLive_ = true;
}

void FujiPtpSession::stopLiveView() {
    if (!std::exchange(isLive_, false)) return;
    if (hasLiveCapture_)
        transact({.code = PtpCommand::TerminateOpenCapture, .parameters = {liveTransaction_}});
    else
        setProperty(liveSwitch, liveOff);
    pause(afterLiveView);
}

std::optional<PtpBytes> FujiPtpSession::liveFrame() {
    if (!isLive_) return {};
    const auto about = transactOnce({.code = PtpCommand::GetObjectInfo, .parameters = {liveObject}, .limit = 1s});
    if (about.code != PtpCode::Ok) return {};
    PtpOperation fetching{.code = PtpCommand::GetObject, .parameters = {liveObject}, .limit = 2s};
    // Without the long capture the object is fetched as a part, from 0 up to the size just told.
    if (!hasLiveCapture_)
        fetching = {.code = PtpCommand::GetPartialObject,
                    .parameters = {liveObject, 0, PtpObjectInfo::parse(about.data).size},
                    .limit = 2s};
    auto object = transactOnce(fetching);
    transactOnce({.code = PtpCommand::DeleteObject, .parameters = {liveObject}}); // makes room for the next one
    return frameIn(std::move(object));
}

void FujiPtpSession::press(uint16_t how) {
    // The property only says how the button is to be pressed; fire then does it.
    setProperty(button, how);
    PtpSession::fire();
}

bool FujiPtpSession::focus() {
    press(halfPress);
    const auto deadline = std::chrono::steady_clock::now() + 3s;
    for (;;) {
        const uint64_t state = property(focusState).current;
        // Any state but focusing ends the wait. After 3 s it ends too, and a camera still focusing
        // counts as unfocused.
        if (state != focusing || std::chrono::steady_clock::now() > deadline) return state == focused;
        pause(30ms);
    }
}

void FujiPtpSession::fire() {
    if (!focus()) throw problemOf(noFocusCode, "对焦");
    press(fullPress);
}
