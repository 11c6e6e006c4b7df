/*
 * Prepares a photo on the PTP queue: the destination is set to the computer, free room is
 * announced, a focus method is chosen and focusing begins. prepareCaptureSync runs these steps in
 * order, and a refusal throws, so focusing does not start on a half-prepared camera. An accepted
 * command is not proof enough: the code reads events until the property itself shows the new
 * value. session_.focus records the attempt with its epoch, and releasePreparedFocusSync ends it
 * with the command that matches its start.
 */
#include "runner/eos/ic_camera_ptp_transport.h"
#include "runner/eos/ic_ptp_live_view.h"

// What must hold before the shutter may fire: photos go to the computer, the camera believes that there is room, and it
// has focused.

namespace {

constexpr quint16 destination = 0xD11C, freeShots = 0xD11B, liveFocusMethod = 0xD1BA;
constexpr quint32 toComputer = 4, manualFocus = 3;

} // namespace

void ICPtpLiveView::requireCaptureTransport() {
    if (operationEpoch_ != generation() || gate_->quarantined())
        throw ICPtpError(10, "拍摄期间相机通信已中断，请重新连接");
}

// An attempt from an earlier epoch does not count, even if nobody has cleared it.
bool ICPtpLiveView::isFocusPrepared() const { return session_.focus.epoch == generation() && session_.focus.startedAt; }

// Reads events until the camera has reported what we wait for.
bool ICPtpLiveView::awaitReport(double seconds, double interval, const std::function<bool()> &reported) {
    // The condition is tested first, so a value already known costs no command. The deadline is
    // checked between pumps, and each may take 3 s, so a wait of 2 s can last almost 5.
    for (const double deadline = uptime() + seconds; !reported();) {
        if (uptime() >= deadline) return false;
        requireCaptureTransport();
        pumpEosEvents(3);
        if (!reported()) pause(interval);
    }
    return true;
}

void ICPtpLiveView::prepareCaptureSync() {
    requireCaptureTransport();
    // A repeated call during a prepared attempt does not start focusing again.
    if (isFocusPrepared()) return;
    writeDiag("CAM_PREPARE begin");
    const quint16 subscribed = sendPTP(0x913D, {0x1FFF}, 3).code;
    // A camera that does not know this command may go on; any other refusal stops the preparation.
    if (subscribed != PtpCode::OperationNotSupported) requirePTP(subscribed, "订阅对焦状态");
    // The steps below decide by the reported property values, so these are brought up to date
    // first.
    pumpEosEvents(3);
    directPhotosToComputer();
    announceCapacity();
    // The value is there to be read, as announceCapacity does not return until it is above 0.
    writeDiag(QString("CAM_CAPTURE ready destination=4 available=%1").arg(*session_.properties.current(freeShots)));
    startFocus(chooseLiveViewAF());
}

void ICPtpLiveView::directPhotosToComputer() {
    const auto current = [this] { return session_.properties.current(destination); };
    const QString uid = session_.camera->uuid();
    if (current() == toComputer) return;
    // Only the first value seen is kept for restoreDestination, and it is noted before the write
    // changes it.
    if (current() && !originalDestinations_.contains(uid)) originalDestinations_[uid] = *current();
    requirePTP(writeProperty(destination, toComputer, 3).code, "设置电脑传图目标");
    if (!awaitReport(patience(2), 0.03, [&] { return current() == toComputer; }))
        throw ICPtpError(12, "相机未确认电脑传图目标，已停止拍摄");
}

void ICPtpLiveView::announceCapacity() {
    constexpr quint32 fewShots = 100;
    const auto available = [this] { return session_.properties.current(freeShots).value_or(0); };
    // Announced once per epoch, and again when room runs low: 99 shots left lead to a new
    // announcement, 100 do not.
    if (session_.capacityAcknowledgedIn != operationEpoch_ || available() < fewShots) {
        const bool locked = sendPTP(0x911B, {}, 3).ok();
        const quint16 announced = sendPTP(0x911A, {0x0FFFFFFF, 0x1000, 0x1}, 3).code;
        // Sent before the result is checked, because a throw in between would leave the camera
        // locked.
        if (locked) sendPTP(0x911C, {}, 3);
        requirePTP(announced, "通告电脑存储容量");
        requireCaptureTransport();
        session_.capacityAcknowledgedIn = operationEpoch_;
        writeDiag("CAM_PREPARE host_capacity_acknowledged");
    }
    if (!awaitReport(patience(3), 0.05, [&] { return available() > 0; }))
        throw ICPtpError(12, "相机尚未接受电脑可用容量，请重新连接后重试");
}

// True means that focusing goes through live view, false that a half press is used. Without live
// view, during a capture or with manual focus it is false.
bool ICPtpLiveView::chooseLiveViewAF() {
    const auto current = [this] { return session_.properties.current(liveFocusMethod); };
    if (!liveViewActive_ || captureActive_ || session_.properties.current(0xD108) == manualFocus) return false;
    // Asked once and kept in session_. A failed query leaves it empty, so the next call asks
    // again.
    if (!session_.operations) {
        const Reply info = sendPTP(0x1001, {}, 3);
        if (info.ok()) session_.operations = ICCameraDeviceInfo::operations(info.data);
    }
    const auto method = ICCanonFocusProtocol::liveViewMethod(current(), session_.properties.options(liveFocusMethod),
                                                             session_.operations.value_or(QSet<quint16>()));
    // Without a suitable method the half press is used; one that is already set needs no write.
    if (!method || method == current()) return method.has_value();
    requirePTP(writeProperty(liveFocusMethod, *method, 3).code, "切换实时预览对焦");
    pumpEosEvents(3);
    if (current() != method) throw ICPtpError(15, "相机未确认实时预览对焦模式，请在相机上选择实时对焦后重试");
    return true;
}

void ICPtpLiveView::startFocus(bool usesLiveViewAF) {
    const double start = uptime();
    session_.lastFocusStatus.reset();
    session_.focusFrames = 0;
    session_.focusLastFrameAt = start;
    session_.focusLongestGap = 0;
    // Recorded before the command goes out, so that a refused start can be undone through
    // releasePreparedFocusSync below.
    session_.focus = {.epoch = operationEpoch_, .startedAt = start, .usesLiveViewAF = usesLiveViewAF};

    const Reply reply = usesLiveViewAF ? sendPTP(0x9154, {}, 10) : sendPTP(0x9128, {1, 0}, 10);
    // Released before requirePTP throws, or the refused attempt would still pass for prepared.
    if (!reply.ok()) releasePreparedFocusSync();
    requirePTP(reply.code, "开始自动对焦");
    writeDiag(QString("CAM_PREPARE focus_started mechanism=%1 ack_ms=%2")
                  .arg(usesLiveViewAF ? "live_af" : "half_press")
                  .arg(qint64((uptime() - start) * 1000)));
}

void ICPtpLiveView::releasePreparedFocusSync() {
    // In quarantine no command is sent, but the record below is cleared all the same. 0x9160 ends
    // what 0x9154 began, and 0x9129 ends 0x9128.
    if (isFocusPrepared() && !gate_->quarantined()) {
        if (session_.focus.usesLiveViewAF)
            sendPTP(0x9160, {}, 3);
        else
            sendPTP(0x9129, {1}, 3);
        writeDiag(session_.focus.usesLiveViewAF ? "CAM_PREPARE live_af_released" : "CAM_PREPARE half_released");
    }
    session_.focus = {};
}

QCoro::Task<> ICPtpLiveView::preFocus() {
    if (!connection_) throw ICPtpError(5, "没有连接的相机");
    co_await onPtpQueue([this] {
        prepareCaptureSync();
        // When no photo follows, the camera must not focus for ever.
        schedulePtp(8, [this, attempt = session_.focus.startedAt] {
            // The start time identifies the attempt. If one began at 100 s and another at 105 s,
            // the first timer, due at 108 s, finds a different time and leaves the newer one
            // alone.
            if (session_.focus.startedAt == attempt) releasePreparedFocusSync();
        });
    });
}

// With no attempt under way this sends nothing to the camera.
QCoro::Task<> ICPtpLiveView::cancelPreFocus() {
    co_await tryOnPtpQueue([this] { releasePreparedFocusSync(); });
}
