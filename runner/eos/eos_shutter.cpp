/*
 * Takes a photo from focusing to the saved file, and can start the focusing ahead of time. A shot
 * chooses the destination, prepares, settles what an earlier shot left, waits for the focus,
 * presses, waits for the announcement, then downloads and saves. The order matters: a photo
 * announced before the press must not be taken for the new one. What the camera reports is read
 * through the session, so the waits look at its properties, focus outcome and owed photos. The
 * attempt to focus is kept in focus_ between calls, and a scope guard takes back what a broken
 * shot leaves pressed.
 */
#include "runner/eos/eos_shutter.h"

#include "runner/eos/ic_camera_ptp_transport.h"

#include <QBuffer>
#include <QImageReader>
#include <QScopeGuard>
#include <algorithm>

namespace {

QString asText(auto value) { return value ? QString::number(*value) : QString("unknown"); }

QSize sizeOf(const QByteArray &photo) {
    // QBuffer wants a pointer it could write through, but the reader opens it for reading, so the
    // photo stays as it is. An unreadable one gives 0 x 0 instead of Qt's invalid -1 x -1.
    QBuffer buffer(const_cast<QByteArray *>(&photo));
    const QSize size = QImageReader(&buffer).size();
    return size.isValid() ? size : QSize(0, 0);
}

} // namespace

// What end() has to take back. The flags are set once there is something to undo and cleared once
// the shot has undone it itself.
struct EosShutter::Undo {
    bool wasLive = false;
    quint64 revision = 0;
    bool isPrepared = false;
    bool isFullyPressed = false;
};

void EosShutter::prepareAhead() {
    prepare();
    constexpr double longest = 8; // the camera must not focus for ever
    // The start time names the attempt: if another has begun since, the old timer does nothing. A
    // second call during the same attempt does not prolong it, since the first timer still
    // matches.
    const auto endThisAttempt = [this, attempt = focus_.startedAt] {
        if (focus_.startedAt == attempt) release();
    };
    link_.post(endThisAttempt, longest);
}

void EosShutter::prepare() {
    link_.requireAlive();
    // A shot that follows prepareAhead goes on with the attempt that already runs.
    if (isFocusing()) return;
    link_.log("CAM_PREPARE begin");
    const quint16 subscribed = link_.sendWhenFree(CanonOperation::SubscribeFocusReports, {0x1FFF}, 3).code;
    if (subscribed != PtpCode::OperationNotSupported) EosLink::require(subscribed, "订阅对焦状态");
    session_.readEvents(3);
    session_.directPhotosTo(destination_);
    announceCapacity();
    // The value can be read without a check, because announceCapacity returns only once it is
    // above zero.
    link_.log(QString("CAM_CAPTURE ready destination=%1 available=%2")
                  .arg(destination_)
                  .arg(*session_.properties().current(CanonProperty::FreeShots)));
    startFocus(chooseLiveFocus());
}

void EosShutter::announceCapacity() {
    constexpr quint32 fewShots = 100;
    const auto available = [this] { return session_.properties().current(CanonProperty::FreeShots).value_or(0); };
    // Once per link epoch is enough, unless fewer than 100 shots are left. A number not reported
    // yet counts as 0.
    if (capacityAnnouncedIn_ != link_.epoch() || available() < fewShots) {
        const bool locked = link_.send(CanonOperation::LockUserInterface, {}, 3).ok();
        const quint16 announced =
            link_.sendWhenFree(CanonOperation::AnnounceCapacity, {0x0FFFFFFF, 0x1000, 0x1}, 3).code;
        // Unlocked before the answer is judged, or a refusal would leave the camera's controls
        // locked.
        if (locked) link_.send(CanonOperation::UnlockUserInterface, {}, 3);
        EosLink::require(announced, "通告电脑存储容量");
        link_.requireAlive();
        capacityAnnouncedIn_ = link_.epoch();
        link_.log("CAM_PREPARE host_capacity_acknowledged");
    }
    if (!session_.awaitReport(link_.clock.patience(3), 0.05, [&] { return available() > 0; }))
        throw Problem("相机尚未接受电脑可用容量，请重新连接后重试");
}

bool EosShutter::chooseLiveFocus() {
    const auto &properties = session_.properties();
    const auto current = [&] { return properties.current(CanonProperty::LiveFocusMethod); };
    const bool isManual = properties.current(CanonProperty::FocusMode) == CanonFocusMode::Manual;
    // While shooting this gives false, so a shot that starts its own focus does so by half press;
    // live focus comes from an attempt begun ahead.
    if (!live_.isLive || link_.isShooting || isManual) return false;
    if (!operations_) {
        const auto info = link_.send(CanonOperation::GetDeviceInfo, {}, 3);
        if (info.ok()) operations_ = ICCameraDeviceInfo::operations(info.data);
    }
    const auto method = ICCanonFocusProtocol::liveViewMethod(
        current(), properties.options(CanonProperty::LiveFocusMethod), operations_.value_or(QSet<quint16>()));
    if (!method || method == current()) return method.has_value();
    session_.rememberSetting(CanonProperty::LiveFocusMethod);
    EosLink::require(link_.write(CanonProperty::LiveFocusMethod, *method, 3).code, "切换实时预览对焦");
    session_.readEvents(3);
    if (current() != method) throw Problem("相机未确认实时预览对焦模式，请在相机上选择实时对焦后重试");
    return true;
}

void EosShutter::startFocus(bool usesLiveView) {
    session_.awaitNewFocus();
    preview_.watchFlow();
    // Set before the command goes out, so that release() knows how to end the attempt if the
    // answer is bad.
    focus_ = {link_.epoch(), EosClock::now(), usesLiveView};

    const auto reply = usesLiveView ? link_.sendWhenFree(CanonOperation::StartLiveFocus, {}, 10)
                                    : link_.sendWhenFree(CanonOperation::PressShutter, {CanonShutter::Half, 0}, 10);
    if (!reply.ok()) release();
    EosLink::require(reply.code, "开始自动对焦");
    link_.log(QString("CAM_PREPARE focus_started mechanism=%1 ack_ms=%2")
                  .arg(usesLiveView ? "live_af" : "half_press")
                  .arg(qint64((EosClock::now() - focus_.startedAt) * 1000)));
}

void EosShutter::release() {
    if (focus_.epoch && link_.isAlive()) { // of whatever epoch: it is the same camera
        if (focus_.usesLiveView)
            link_.send(CanonOperation::EndLiveFocus, {}, 3);
        else
            link_.send(CanonOperation::ReleaseShutter, {CanonShutter::Half}, 3);
        link_.log(focus_.usesLiveView ? "CAM_PREPARE live_af_released" : "CAM_PREPARE half_released");
    }
    focus_ = {};
}

EosShutter::Photo EosShutter::shoot(EosShot &shot) {
    link_.requireAlive();
    Undo undo{.wasLive = live_.isLive, .revision = live_.revision};
    link_.isShooting = true;
    const auto atTheEnd = qScopeGuard([&] { end(undo); });
    link_.log("CAM_CAPTURE begin");

    chooseDestination(shot.wish.copyOnCard);
    // An attempt begun ahead is ended here, or prepare() would go on with it although its live
    // picture is gone.
    if (shot.wish.stopsLiveView && undo.wasLive) {
        release();
        preview_.switchOff();
    }
    prepare();
    undo.isPrepared = true;
    // prepare() returns early when focusing already ran, perhaps for another destination than this
    // shot chose. If nothing differs, no command is sent.
    session_.directPhotosTo(destination_);
    session_.readEvents(3);
    settleEarlierShot();
    awaitFocus();
    press(shot, undo);
    awaitPhoto();

    const auto announced = session_.owed().best();
    if (!announced) throw Problem("相机已接受快门，但未返回照片传输事件；未重复释放快门");
    const auto &notice = announced->notice;
    link_.log(QString("CAM_CAPTURE object handle=%1 bytes=%2 name=%3 transfer=%4")
                  .arg(notice.handle)
                  .arg(notice.byteCount)
                  .arg(notice.fileName, notice.isTransfer ? "true" : "false"));
    const QByteArray photo = session_.download(notice);
    const QString path = session_.save(notice, photo);
    // Closed after saving, so a download that breaks off leaves the shot open for
    // rescueOwedPhotos.
    session_.owed().closeShot();
    const QSize size = sizeOf(photo);
    link_.log(QString("CAM_CAPTURE saved bytes=%1 width=%2 height=%3 path=%4")
                  .arg(photo.size())
                  .arg(size.width())
                  .arg(size.height())
                  .arg(path));
    if (shot.wish.copyOnCard)
        cardFailures_ = 0; // whoever wished it hears now how it went, and decides on the next ones
    return {path, size, announced->shot.firedAt, CanonDestination::hasBoth(destination_)};
}

void EosShutter::chooseDestination(bool copyOnCard) {
    destination_ = CanonDestination::Computer;
    const auto offered = session_.properties().options(CanonProperty::Destination);
    const auto both = std::ranges::find_if(offered, CanonDestination::hasBoth);
    if (!copyOnCard || cardFailures_ >= mostFailures || both == offered.end()) return;
    try {
        session_.directPhotosTo(*both);
        destination_ = *both;
    } catch (const Problem &problem) {
        // A problem without a code counts as a refusal: it uses up all permitted failures at once,
        // and this shot goes on with the computer alone.
        const bool hasRefused = problem.code().isEmpty();
        blameCard(hasRefused);
        link_.log("CAM_CAPTURE no copy on the card error=" + problem.logged());
        if (!hasRefused) throw; // it is busy, or silent, whatever it is asked
    }
}

// One that still writes is free for the next shot, and the copies go on.
void EosShutter::blameCard(bool hasRefused) { cardFailures_ += hasRefused ? mostFailures : 1; }

// What is announced before the shutter fires belongs to an earlier shot. When that was given up a moment ago, its photo
// may still be on the way, and must not be taken for the new one.
void EosShutter::settleEarlierShot() {
    OwedPhotos &owed = session_.owed();
    if (owed.shotIsOpen())
        session_.awaitReport(2 * link_.clock.pace, 0.03, [&owed] { return owed.isPhotoAnnounced(); });
    session_.rescueOwedPhotos();
    owed.closeShot();
}

void EosShutter::awaitFocus() {
    const auto &flow = preview_.flow();
    if (focus_.usesLiveView)
        link_.log(QString("CAM_PREPARE preview frames=%1 max_gap_ms=%2")
                      .arg(flow.frames)
                      .arg(qint64(flow.longestGap * 1000)));
    const auto mode = session_.properties().current(CanonProperty::FocusMode);
    const double window = (mode == CanonFocusMode::Manual ? 0.1 : 2.0) * link_.clock.pace;
    // The window runs from the start of the focusing, not from here: at pace 1, an attempt begun
    // 1.5 seconds ago has 0.5 left. After 2 seconds nothing is left, and only what is already
    // reported counts.
    const double remaining = std::max(0.0, focus_.startedAt + window - EosClock::now());
    link_.log(QString("CAM_CAPTURE remaining_af_ms=%1").arg(qint64(remaining * 1000)));
    session_.awaitReport(remaining, 0.03, [this] { return session_.focus().outcome != FocusOutcome::Pending; });
    link_.log("CAM_CAPTURE focus_result mode=" + asText(mode) + " status=" + asText(session_.focus().status));
    if (session_.focus().outcome == FocusOutcome::Failed) throw Problem("相机未能合焦，请检查镜头、光线和拍摄距离");
}

void EosShutter::press(EosShot &shot, Undo &undo) {
    OwedPhotos &owed = session_.owed();
    const auto outcome = session_.focus().outcome;
    const auto mode = session_.properties().current(CanonProperty::FocusMode);
    const bool hasFocused = focus_.usesLiveView && outcome == FocusOutcome::Focused;
    const bool isSettled = mode == CanonFocusMode::Manual || hasFocused;
    // Live focus has not pressed the half button, so both go down together here.
    const quint32 buttons = CanonShutter::Full | (focus_.usesLiveView ? CanonShutter::Half : 0);
    if (!shot.fire()) throw Problem("拍摄已取消，快门没有释放", EosProblem::takenBack);

    // Opened before the command, so that a photo announced early already finds its shot.
    owed.startShot({shot.wish.id, QDateTime::currentDateTime()});
    undo.isFullyPressed = true; // even if the answer gets lost
    const bool mayLackFocus = mode == CanonFocusMode::OneShot && outcome == FocusOutcome::Pending; // it is busy then
    const QList<quint32> how{buttons, isSettled};
    // Here a busy answer must come back at once, as it is turned into the message about missing
    // focus below.
    const auto pressed = mayLackFocus ? link_.send(CanonOperation::PressShutter, how, 10)
                                      : link_.sendWhenFree(CanonOperation::PressShutter, how, 10);
    // Without an answer it may have fired all the same.
    const bool mayHaveFired = pressed.ok() || (pressed.wasSent && pressed.code >= ICPtpCode::Stale);
    mayHaveFired ? owed.shutterFired() : owed.shutterRefused();
    if (pressed.code == PtpCode::DeviceBusy && mayLackFocus)
        throw Problem("相机拒绝拍摄，本次未收到合焦确认；请将对焦区域对准光线充足、有文字或边缘的目标后重试");
    // A plain refusal uses up the card's chances at once; a busy camera or a lost answer counts as
    // one failure.
    if (!pressed.ok() && CanonDestination::hasBoth(destination_))
        blameCard(pressed.code != PtpCode::DeviceBusy && pressed.code < ICPtpCode::Stale);
    EosLink::require(pressed.code, "快门全按");
    link_.log("CAM_CAPTURE shutter_accepted");
    EosLink::require(link_.send(CanonOperation::ReleaseShutter, {CanonShutter::Full}, 3).code, "释放全按");
    // Cleared after the release was accepted; until then end() would send it again.
    undo.isFullyPressed = false;

    session_.readEvents(3);
    EosLink::require(link_.send(CanonOperation::ReleaseShutter, {CanonShutter::Half}, 3).code, "释放半按");
    if (focus_.usesLiveView) EosLink::require(link_.send(CanonOperation::EndLiveFocus, {}, 3).code, "结束实时对焦");
    focus_ = {};
    undo.isPrepared = false;
}

// Until the photo is announced, or for a moment longer when only its RAW file is.
void EosShutter::awaitPhoto() {
    constexpr double longest = 15, moment = 2;
    const OwedPhotos &owed = session_.owed();
    // Kept from the first announcement on: a RAW file at 3 seconds ends the wait shortly after 5
    // at pace 1, unless its JPEG comes sooner.
    std::optional<double> firstAt;
    session_.awaitReport(link_.clock.patience(longest), 0.03, [&] {
        if (!owed.isAnnounced()) return false;
        if (!firstAt) firstAt = EosClock::now();
        return owed.isPhotoAnnounced() || EosClock::now() > *firstAt + moment * link_.clock.pace;
    });
}

void EosShutter::end(const Undo &undo) {
    if (link_.isAlive()) {
        if (undo.isFullyPressed) link_.send(CanonOperation::ReleaseShutter, {CanonShutter::Full}, 3);
        if (undo.isPrepared) {
            // With live focus, release() ends that focus alone, so the half button that press()
            // added is let go separately.
            if (focus_.usesLiveView) link_.send(CanonOperation::ReleaseShutter, {CanonShutter::Half}, 3);
            release();
        }
        if (undo.wasLive && live_.isLive && live_.revision == undo.revision) preview_.restore();
        // Posted rather than called, so that it runs as a task of its own when this shot is over.
        if (!session_.owed().isEmpty()) link_.post([this] { session_.rescueOwedPhotos(); });
    }
    focus_ = {};
    link_.isShooting = false;
}
