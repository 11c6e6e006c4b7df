/*
 * Takes a photo in one pass on the PTP queue: focus, press, wait for the camera's notice, download
 * and save. capturePhoto() stops the event poll, sends captureSync() to that queue and checks
 * afterwards whether the session is still the same. The lists in session_.owed link the steps:
 * notices holds what this shot brought, late what earlier ones left behind. What could not be
 * fetched stays there, and rescueOwedPhotos() tries again later.
 */
#include "base/files.h"
#include "runner/eos/ic_camera_ptp_transport.h"
#include "runner/eos/ic_ptp_live_view.h"

#include <QBuffer>
#include <QDir>
#include <QImageReader>
#include <QScopeGuard>
#include <QUuid>
#include <algorithm>

// One photo, from the press on the shutter to the file.

namespace {

constexpr quint16 liveOutput = 0xD1B0, liveMode = 0xD1B1, focusMode = 0xD108;
constexpr quint32 oneShotFocus = 0, manualFocus = 3;

QString asText(auto value) { return value ? QString::number(*value) : QString("unknown"); }

// Lets the reader find the size without decoding the picture. A format it cannot read gives 0 x 0
// instead of Qt's invalid -1 x -1. The cast is needed because QBuffer takes a non-const pointer,
// though the data is only read.
QSize sizeOf(const QByteArray &photo) {
    QBuffer buffer(const_cast<QByteArray *>(&photo));
    const QSize size = QImageReader(&buffer).size();
    return size.isValid() ? size : QSize(0, 0);
}

} // namespace

// What a capture still has to undo when it ends, however it ends.
struct ICPtpLiveView::Shot {
    bool wasLive = false;
    // Tells whether the preview that ran before the shot is still the same one at its end.
    quint64 revision = 0;
    bool isPrepared = false;
    bool isFullyPressed = false;
};

QCoro::Task<QVariantMap> ICPtpLiveView::capturePhoto() {
    const double start = uptime();
    if (!connection_ || gate_->quarantined() || recoveringSession_) throw ICPtpError(5, "没有连接的 PTP 相机");
    writeDiag("CAM_SHUTTER requested");
    stopEventPolling();
    const quint64 epoch = generation();
    const auto end = qScopeGuard([this, epoch] {
        if (generation() == epoch && connection_) startEventPolling();
    });
    // The name is copied, as connection_ may have changed by the time the work runs on the queue.
    const auto capture = [this, name = connection_->name] { return captureSync(name); };
    QVariantMap photo = co_await onPtpQueue(capture);
    // The file is already on the disk, so its path is announced before the call ends as cancelled;
    // otherwise nobody would learn of it.
    if (generation() != epoch) {
        send("iccPhotoRescued", {{"path", photo["rawPath"]}});
        throw ICCancelled();
    }
    // Measured from the call, so the wait for the queue is included.
    photo["elapsedMs"] = qint64((uptime() - start) * 1000);
    photo["deviceId"] = deviceId(connection_ ? connection_->uid : QString());
    co_return photo;
}

QVariantMap ICPtpLiveView::captureSync(const QString &deviceName) {
    requireCaptureTransport();
    Shot shot{.wasLive = liveViewActive_, .revision = previewRevision_};
    captureActive_ = true;
    // Set before the camera is touched, so that a throw at a later step still releases the buttons
    // and clears captureActive_.
    const auto end = qScopeGuard([&] { endShot(shot); });
    writeDiag("CAM_CAPTURE begin model=" + deviceName);

    prepareCaptureSync();
    shot.isPrepared = true;
    // Fetches what the camera has announced so far, so that the next step can tell it from the new
    // photo. Both must come before the press.
    pumpEosEvents(3);
    settleEarlierShot();
    awaitFocus();
    pressShutter(shot);
    awaitPhoto();

    // A copy, as save() removes the notice from the lists and still needs it afterwards to confirm
    // the transfer.
    const Notice notice = chooseNotice();
    writeDiag(QString("CAM_CAPTURE object handle=%1 bytes=%2 name=%3 transfer=%4")
                  .arg(notice.handle)
                  .arg(notice.byteCount)
                  .arg(notice.fileName, notice.isTransfer ? "true" : "false"));
    const QByteArray photo = download(notice);
    const QString path = save(notice, photo);
    // The shot has its photo. From now on rescue() takes a RAW file that arrives later for a
    // companion, not for the missing photo.
    session_.owed->shotIsOpen = false;
    const QSize size = sizeOf(photo);
    writeDiag(QString("CAM_CAPTURE saved bytes=%1 width=%2 height=%3 path=%4")
                  .arg(photo.size())
                  .arg(size.width())
                  .arg(size.height())
                  .arg(path));
    return {{"success", true},
            {"rawPath", path},
            {"width", qint64(size.width())},
            {"height", qint64(size.height())},
            {"deviceName", deviceName}};
}

void ICPtpLiveView::awaitFocus() {
    const auto &focus = session_.focus;
    if (focus.usesLiveViewAF)
        writeDiag(QString("CAM_PREPARE preview frames=%1 max_gap_ms=%2")
                      .arg(session_.focusFrames)
                      .arg(qint64(session_.focusLongestGap * 1000)));
    const auto mode = session_.properties.current(focusMode);
    const double window = (mode == manualFocus ? 0.1 : 2.0) * setup_.pace;
    // The window runs from the start of focusing, which must be set by now, not from this call. At
    // pace 1, focusing that began 1.5 s ago gets another 0.5 s; with manual focus the 0.1 s are
    // long over and nothing is waited for.
    const double remaining = std::max(0.0, *focus.startedAt + window - uptime());
    writeDiag(QString("CAM_CAPTURE remaining_af_ms=%1").arg(qint64(remaining * 1000)));
    awaitReport(remaining, 0.03, [&focus] { return focus.outcome != FocusOutcome::Pending; });
    writeDiag("CAM_CAPTURE focus_result mode=" + asText(mode) + " status=" + asText(session_.lastFocusStatus));
    // Only a reported failure stops the shot. If the outcome is still pending when time is up, the
    // press is tried all the same and the camera decides.
    if (focus.outcome == FocusOutcome::Failed) throw ICPtpError(14, "相机未能合焦，请检查镜头、光线和拍摄距离");
}

void ICPtpLiveView::pressShutter(Shot &shot) {
    // Whatever came in since the earlier shot was settled moves to late, so that notices holds
    // just what follows the press.
    session_.owed->late += std::exchange(session_.owed->notices, {});
    session_.owed->saved.clear();
    // A copy, so that the releases below match the way focusing began even if session_.focus
    // changes meanwhile.
    const auto focus = session_.focus;
    const auto mode = session_.properties.current(focusMode);
    // True with manual focus or once live view focusing has reported success. It goes to the
    // camera as the second parameter, 1 or 0.
    const bool settled = mode == manualFocus || (focus.usesLiveViewAF && focus.outcome == FocusOutcome::Focused);
    shot.isFullyPressed = true; // even if the answer gets lost
    const Reply pressed = sendPTP(0x9128, {focus.usesLiveViewAF ? 3u : 2u, settled}, 10);
    // Must stand before the general check below, which would report the refusal without the hint
    // about focus.
    if (pressed.code == PtpCode::DeviceBusy && mode == oneShotFocus && focus.outcome == FocusOutcome::Pending)
        throw ICPtpError(pressed.code,
                         "相机拒绝拍摄，本次未收到合焦确认；请将对焦区域对准光线充足、有文字或边缘的目标后重试");
    // Without an answer it may have fired all the same.
    if (pressed.ok() || (pressed.wasSent && pressed.code >= ICPtpCode::Stale)) session_.owed->shotIsOpen = true;
    // Throws on refusal, and so comes after shotIsOpen is set: a shot that may have fired has to
    // be remembered first.
    requirePTP(pressed.code, "快门全按");
    writeDiag("CAM_CAPTURE shutter_accepted");
    requirePTP(sendPTP(0x9129, {2}, 3).code, "释放全按");
    // Cleared only once the release was accepted. If it fails, endShot() finds the flag still set
    // and sends the release again.
    shot.isFullyPressed = false;

    pumpEosEvents(3);
    requirePTP(sendPTP(0x9129, {1}, 3).code, "释放半按");
    if (focus.usesLiveViewAF) requirePTP(sendPTP(0x9160, {}, 3).code, "结束实时对焦");
    // The buttons are up and focusing has ended, so endShot() has nothing left to release.
    session_.focus = {};
    shot.isPrepared = false;
}

bool ICPtpLiveView::isPhotoAnnounced() const { return std::ranges::any_of(session_.owed->notices, &Notice::mayBeJpeg); }

// What is announced before the shutter fires belongs to an earlier shot. When that was given up a moment ago, its photo
// may still be on the way, and must not be taken for the new one.
void ICPtpLiveView::settleEarlierShot() {
    // Waits only if the last shot never got its photo, and at pace 1 for 2 s at most. Then the
    // rescue moves all notices to late and fetches them before the new shot begins.
    if (session_.owed->shotIsOpen) awaitReport(2 * setup_.pace, 0.03, [this] { return isPhotoAnnounced(); });
    rescueOwedPhotos();
    session_.owed->shotIsOpen = false;
}

// Until the photo is announced, or for a moment longer when only its RAW file is.
void ICPtpLiveView::awaitPhoto() {
    constexpr double longest = 15, moment = 2;
    std::optional<double> firstAt;
    awaitReport(patience(longest), 0.03, [&] {
        if (session_.owed->notices.isEmpty()) return false;
        // The short wait counts from the first notice. At pace 1, a RAW file announced after 4 s
        // leaves the JPEG until about second 6. If nothing is announced at all, this just returns
        // and chooseNotice() throws.
        if (!firstAt) firstAt = uptime();
        return isPhotoAnnounced() || uptime() > *firstAt + moment * setup_.pace;
    });
}

ICPtpLiveView::Notice ICPtpLiveView::chooseNotice() const {
    const QList<Notice> &notices = session_.owed->notices;
    if (notices.isEmpty()) throw ICPtpError(7, "相机已接受快门，但未返回照片传输事件；未重复释放快门");
    // Two passes: first a notice that is surely a JPEG, then one that may be. So of a RAW file
    // followed by a JPEG the second is taken, and a RAW file alone is taken as the first of the
    // list.
    for (const auto isWanted : {&Notice::isJpeg, &Notice::mayBeJpeg})
        if (const auto photo = std::ranges::find_if(notices, isWanted); photo != notices.end()) return *photo;
    return notices.first();
}

QByteArray ICPtpLiveView::download(const Notice &notice) {
    constexpr quint32 largestPhoto = 0x10000000, largestChunk = 0x100000;
    // If the download breaks off, this mark makes rescue() fetch the file again instead of
    // dismissing it as a companion. forgetNotice() removes it.
    session_.owed->wanted.insert(notice.handle);
    QByteArray photo;
    // Without an announced size the file is asked for in one piece, and the loop below does not
    // run.
    if (!notice.byteCount) {
        const Reply whole = sendPTP(0x1009, {notice.handle}, 60);
        requirePTP(whole.code, "下载照片");
        photo = whole.data;
    } else if (notice.byteCount > largestPhoto) {
        throw ICPtpError(9, "相机返回异常照片大小");
    }
    photo.reserve(notice.byteCount);
    while (photo.size() < notice.byteCount) {
        requireCaptureTransport();
        const auto held = quint32(photo.size());
        // Pieces of at most 1 MiB, each starting where the last one ended: 2.5 MiB come as 1, 1
        // and 0.5.
        const quint32 wanted = std::min(notice.byteCount - held, largestChunk);
        const Reply chunk = sendPTP(0x101B, {notice.handle, held, wanted}, 15);
        requirePTP(chunk.code, "下载照片分块");
        // An empty piece would keep the loop going forever, and one that is too long would not fit
        // the announced size.
        if (chunk.data.isEmpty() || chunk.data.size() > wanted) throw ICPtpError(9, "照片下载数据不完整");
        photo += chunk.data;
    }
    if (photo.isEmpty()) throw ICPtpError(9, "相机返回空照片");
    return photo;
}

// Once the photo is on the disk it counts, whatever the camera answers to the confirmation.
QString ICPtpLiveView::save(const Notice &notice, const QByteArray &photo) {
    QDir().mkpath(photoFolder());
    const QString id = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    const QString path =
        photoFolder() + '/' + id + '_' + (notice.fileName.isEmpty() ? QString("capture.jpg") : notice.fileName);
    try {
        // Before the notice is forgotten and the transfer confirmed. If writing fails, the notice
        // stays in its list and the camera has not been told that we have the photo.
        replaceFile(path, photo);
    } catch (const std::exception &error) { // guests read ours, which names no file
        writeDiag(QString("CAM_CAPTURE photo not written error=") + error.what());
        // Not an ICPtpError, and rescueOwedPhotos() relies on that: it takes this for trouble with
        // the disk, not for a refusal by the camera.
        throw std::runtime_error("照片无法保存，磁盘可能已满");
    }
    if (!notice.isTransfer) session_.owed->saved.insert(notice.handle);
    forgetNotice(notice.handle);
    confirmTransfer(notice);
    return path;
}

void ICPtpLiveView::confirmTransfer(const Notice &notice) {
    if (!notice.isTransfer) return;
    const Reply reply = sendPTP(0x9117, {notice.handle}, 5);
    if (!reply.ok())
        writeDiag(QString("CAM_CAPTURE confirmation refused handle=%1 rc=0x%2")
                      .arg(notice.handle)
                      .arg(QString::number(reply.code, 16)));
}

void ICPtpLiveView::forgetNotice(quint32 handle) {
    const auto isIt = [handle](const Notice &notice) { return notice.handle == handle; };
    session_.owed->notices.removeIf(isIt);
    session_.owed->late.removeIf(isIt);
    session_.owed->refusals.remove(handle);
    session_.owed->wanted.remove(handle);
}

// Photos that the camera announced when nobody waited for them any more, or whose download broke off, and the RAW files
// beside our JPEGs. No photo may be lost, and the camera waits until each is confirmed.
void ICPtpLiveView::rescueOwedPhotos() {
    constexpr int patience = 3;
    constexpr double untilThereIsRoom = 30;
    if (!session_.camera) return;
    OwedPhotos &owed = *session_.owed;
    // During a capture captureSync() pumps the events itself.
    if (owed.shotIsOpen && !captureActive_) pumpEosEvents(1);
    owed.late += std::exchange(owed.notices, {});
    // After a failed write the notices stay in late until the pause is over.
    if (uptime() < owed.retryAt) return;
    // A copy, as rescue() removes entries from owed.late while this loop runs.
    const QList<Notice> late = owed.late;
    for (const Notice &notice : late)
        try {
            rescue(notice);
        } catch (const ICPtpError &error) {
            writeDiag(QString("CAM_CAPTURE late photo refused error=") + error.what());
            // The session has gone, which is not the photo's fault, so it is not counted as a
            // refusal.
            if (gate_->quarantined() || operationEpoch_ != generation()) return;
            // At the third refusal the notice is given up, so that one bad file is not asked for
            // forever.
            if (++owed.refusals[notice.handle] >= patience) forgetNotice(notice.handle);
        } catch (const std::exception &error) {
            writeDiag(QString("CAM_CAPTURE late photo not written error=") + error.what());
            // The other photos would meet the same full disk, so the whole list waits, 30 s at
            // pace 1, while the sweep makes room.
            owed.retryAt = uptime() + untilThereIsRoom * setup_.pace;
            return sweepPhotos();
        }
}

void ICPtpLiveView::rescue(const Notice &notice) {
    const OwedPhotos &owed = *session_.owed;
    // While a shot is open, a RAW file may be all that is left of it and is fetched. With an open
    // shot, a JPEG followed by its RAW file means that the JPEG is saved and closes the shot, and
    // the RAW file is merely confirmed; in the reverse order both are saved.
    const bool isBesideAJpeg = !owed.shotIsOpen && !notice.mayBeJpeg() && !owed.wanted.contains(notice.handle);
    if (isBesideAJpeg) {
        confirmTransfer(notice);
        return forgetNotice(notice.handle);
    }
    const QString path = save(notice, download(notice));
    if (notice.mayBeJpeg()) session_.owed->shotIsOpen = false;
    writeDiag("CAM_CAPTURE late photo saved path=" + path);
    const auto tell = [this, path] { send("iccPhotoRescued", {{"path", path}}); };
    // Queued, so that the event is sent on this object's own thread and not from the PTP queue.
    QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
}

void ICPtpLiveView::endShot(const Shot &shot) {
    // In a new session or with a camera in quarantine no commands are sent; the state below is
    // cleared all the same.
    if (operationEpoch_ == generation() && !gate_->quarantined()) {
        if (shot.isFullyPressed) sendPTP(0x9129, {2}, 3);
        if (shot.isPrepared) {
            if (session_.focus.usesLiveViewAF) sendPTP(0x9129, {1}, 3);
            releasePreparedFocusSync();
        }
        // Only the preview that ran when the shot began is restored; one started or stopped since
        // is left as it is.
        if (shot.wasLive && liveViewActive_ && previewRevision_ == shot.revision) restorePreview();
        // As work of its own, so that the finished photo need not wait for the older ones.
        if (!session_.owed->notices.isEmpty() || !session_.owed->late.isEmpty())
            schedulePtp(0, [this] { rescueOwedPhotos(); });
    }
    session_.focus = {};
    captureActive_ = false;
}

// Some bodies leave live view when they shoot.
void ICPtpLiveView::restorePreview() {
    const quint32 output = session_.liveOutput;
    // The output is written only if the mode was accepted; a refusal of either hands over to
    // failPreview().
    const bool on = writeProperty(liveMode, 1, 3).ok() && writeProperty(liveOutput, output, 3).ok();
    if (!on) return failPreview("拍摄后恢复预览失败，正在重试");
    failedPulls_ = emptyPulls_ = 0;
    writeDiag(QString("CAM_CAPTURE preview_restored output=%1").arg(output));
}
