/*
 * Switches the camera's picture output on, pulls JPEG frames from it one at a time and passes them
 * to onFrame on this object's thread. startLiveView begins one attempt or joins the one under way;
 * its commands run on the PTP queue, and the first frame sets liveViewActive_ and schedules
 * pullOnce, which then schedules its own successor. Whether queued work is still wanted is decided
 * by numbers copied when it was posted: the generation, previewRevision_, which a stop or a
 * recovery raises, and pullLoop_, which tells one chain of pulls from the next. Pulls without a
 * usable answer back off and finally hand over to failPreview.
 */
#include "runner/eos/ic_ptp_live_view.h"

#include "runner/eos/ic_camera_ptp_transport.h"

#include <QFile>
#include <QScopeGuard>
#include <algorithm>
#include <cmath>

// The live picture: switched on in the camera, then fetched frame by frame, and brought back when it stops.

namespace {

constexpr quint16 liveOutput = 0xD1B0;
constexpr quint16 liveMode = 0xD1B1;
constexpr quint16 notReady = 0xA102;

bool isAccepted(quint16 code) { return code == PtpCode::Ok || code == PtpCode::DeviceBusy; }

QString asText(const QList<quint32> &values) {
    QStringList texts;
    for (const quint32 value : values)
        texts << QString::number(value);
    return '[' + texts.join(", ") + ']';
}

} // namespace

QCoro::Task<> ICPtpLiveView::startLiveView() {
    if (closingSession_ || closing_) throw ICPtpError(12, "相机会话关闭未确认，不能重新启动预览");
    if (liveViewActive_) {
        replayRecentFrame();
        co_return;
    }
    // A second caller waits for the attempt under way, so the camera is not switched on twice at
    // once.
    if (previewTask_) {
        QFuture<void> running = previewTask_->future();
        co_await running;
        co_return;
    }
    const quint64 epoch = generation();
    const quint64 revision = previewRevision_;
    previewTask_.emplace(startPreviewOnce(epoch, revision));
    QFuture<void> started = previewTask_->future();
    // While this start was waiting, a stop or a recovery may have raised previewRevision_ and a
    // newer start may have filled previewTask_. Only the attempt that still owns the slot may
    // clear it.
    const auto end = qScopeGuard([this, epoch, revision] {
        if (generation() == epoch && previewRevision_ == revision) previewTask_.reset();
    });
    co_await started;
}

QCoro::Task<> ICPtpLiveView::startPreviewOnce(quint64 epoch, quint64 revision) {
    if (!connection_) throw ICPtpError(4, "没有连接的相机");
    const auto profile = ICCameraCompatibilityProfile::resolve(connection_->name, connection_->productId);
    const auto start = [this, epoch, revision, profile] {
        const auto requireCurrent = [this, epoch, revision] {
            if (generation() != epoch || previewRevision_ != revision) throw ICCancelled();
        };
        requireCurrent();
        session_.profile = profile;
        switchLiveViewOn();
        awaitFirstFrame(requireCurrent);
    };
    co_await onPtpQueue(start);
    // The session may have ended, or the preview been stopped, between the last check on the queue
    // and this point. Event polling must not start for either.
    if (generation() != epoch || previewRevision_ != revision) throw ICCancelled();
    startEventPolling();
}

void ICPtpLiveView::switchLiveViewOn() {
    // The options read next come from what the camera has reported in its events, so those are
    // fetched first.
    pumpEosEvents(3);
    const auto options = session_.properties.options(liveOutput);
    auto output = ICCameraPreviewPolicy::pcOutput(options);
    if (!output) throw ICPtpError(4, "相机未提供电脑实时预览输出");

    quint16 code = writeProperty(liveOutput, *output, 1).code;
    // Only a refusal by the camera itself earns a second try with 2. DeviceBusy passes as
    // accepted, and Stale or a code above it is not taken for the camera's own answer.
    const bool cameraRefused = !isAccepted(code) && code < ICPtpCode::Stale;
    if (cameraRefused && output != 2) {
        output = 2;
        code = writeProperty(liveOutput, 2, 1).code;
    }
    // requirePTP accepts nothing but Ok, so it is asked only after a busy answer has been let
    // through.
    const auto require = [](quint16 answer, const QString &operation) {
        if (!isAccepted(answer)) requirePTP(answer, operation);
    };
    require(code, "EVF output");
    session_.liveOutput = *output;
    require(writeProperty(liveMode, 1, 1).code, "EVF mode");
    require(writeProperty(liveOutput, *output, 1).code, "EVF output after mode");
    writeDiag(QString("CAM_LATENCY stage=evf_config output=%1 advertised=%2").arg(*output).arg(asText(options)));
}

void ICPtpLiveView::awaitFirstFrame(const std::function<void()> &requireCurrent) {
    const double budget = session_.profile.firstFrameBudget;
    // The deadline is looked at only after a pull. At least one pull is therefore made, and the
    // last may run past the deadline by as much as its own time limit.
    const double deadline = uptime() + patience(budget);
    writeDiag(QString("CAM_LATENCY stage=evf_enabled first_frame_budget_ms=%1").arg(budget * 1000));
    for (;;) {
        requireCurrent();
        const Reply reply = sendPTP(0x9153, {0x00100000}, 1);
        const QByteArray jpeg = reply.ok() ? extractJPEG(reply.data) : QByteArray();
        if (!jpeg.isEmpty()) {
            // The pull took time. If the preview was stopped meanwhile, going on would switch
            // liveViewActive_ on again behind the stop's back.
            requireCurrent();
            failedPulls_ = emptyPulls_ = 0;
            frameCount_ = 1;
            liveViewActive_ = true;
            // A pull of an earlier chain may still be queued. It carries the old number and will
            // do nothing, so two chains never pull side by side.
            ++pullLoop_;
            deliverFrame(jpeg);
            return schedulePull(0);
        }
        // Busy, not ready, and Ok without a JPEG inside all mean another round. Any other code
        // ends the attempt at once instead of using up the budget.
        if (!isAccepted(reply.code) && reply.code != notReady) requirePTP(reply.code, "EVF frame");
        pause(0.02);
        if (uptime() < deadline) continue;
        writeDiag(QString("CAM_LATENCY stage=first_frame_timeout budget_ms=%1").arg(budget * 1000));
        throw ICPtpError(7, "相机已连接，但尚未输出预览画面");
    }
}

void ICPtpLiveView::schedulePull(double after) {
    // The revision and the loop number are copied now and compared when the pull is due, so a stop
    // or a restart in between makes it do nothing. The generation is checked by runJob.
    schedulePtp(after, [this, revision = previewRevision_.load(), loop = pullLoop_] {
        if (liveViewActive_ && previewRevision_ == revision && pullLoop_ == loop) pullOnce();
    });
}

void ICPtpLiveView::pullOnce() {
    const double start = uptime();
    const Reply reply = sendPTP(0x9153, {0x00100000}, 1);
    // The session can end while the command waits. Its reply must then neither touch the counters
    // nor schedule another pull.
    if (operationEpoch_ != generation()) return;
    const double elapsed = (uptime() - start) / setup_.pace;
    // Intervals count from start to start, so the time of the pull is taken off. After a busy
    // answer, 0.03 s is due: a pull of 0.01 s leaves 0.02 s to wait, one of 0.05 s leaves none.
    if (const auto interval = judgeFrame(reply)) return schedulePull(std::max(*interval - elapsed, 0.0));
    // If judgeFailure returns nothing, no pull is scheduled and the chain ends here. Only a new
    // start begins another.
    if (const auto backOff = judgeFailure(reply)) schedulePull(*backOff);
}

// Seconds from the start of this pull to the next one. Nothing: it brought no usable answer.
std::optional<double> ICPtpLiveView::judgeFrame(const Reply &reply) {
    constexpr qsizetype smallestPicture = 101;
    // 75 empty answers make three seconds when they come 0.04 s apart; the real length follows the
    // profile's emptyFrameInterval. A busy answer in between does not set the count back, an Ok of
    // sufficient size does.
    constexpr int threeSecondsWithoutAFrame = 75;
    if (reply.code == notReady) {
        failedPulls_ = 0;
        if (++emptyPulls_ >= threeSecondsWithoutAFrame) return {};
        return session_.profile.emptyFrameInterval;
    }
    if (reply.code == PtpCode::DeviceBusy) {
        ++failedPulls_;
        return 0.03;
    }
    if (!reply.ok() || reply.data.size() < smallestPicture) return {};

    failedPulls_ = emptyPulls_ = 0;
    const QByteArray jpeg = extractJPEG(reply.data);
    if (jpeg.isEmpty()) return 0.02;
    ++frameCount_;
    countFocusFrame();
    if (setup_.keepFrameSamples) keepFrameSample(jpeg);
    deliverFrame(jpeg);
    return session_.profile.frameInterval;
}

// Seconds to wait before the next try. Nothing: live view has ended, and its recovery is on the way.
std::optional<double> ICPtpLiveView::judgeFailure(const Reply &reply) {
    constexpr int warningAt = 15, endAt = 30;
    // judgeFrame lets a not-ready answer through to here only when its count of empty pulls is
    // used up, so there is nothing left to retry.
    if (reply.code == notReady) {
        writeDiag("LiveView stopped after 3 seconds without a fresh frame");
        failPreview("相机已停止输出预览帧，正在恢复");
        return {};
    }
    ++failedPulls_;
    if (failedPulls_ == warningAt)
        writeDiag("⚠️ 拉帧连续失败 15 次（退避中）rc=0x" + QString::number(reply.code, 16).toUpper());
    if (failedPulls_ >= endAt) {
        writeDiag("LiveView stopped after repeated transport failures");
        failPreview("相机预览通信异常");
        return {};
    }
    // The wait doubles with each failure: 0.1 s after the first, 0.2 s after the second, 1.6 s
    // after the fifth. The sixth would give 3.2 s and is cut to 2 s, as are those after it.
    return std::min(2.0, 0.05 * std::exp2(std::min(failedPulls_, 6)));
}

void ICPtpLiveView::countFocusFrame() {
    if (!isFocusPrepared()) return;
    const double now = uptime();
    session_.focusLongestGap = std::max(session_.focusLongestGap, now - session_.focusLastFrameAt);
    session_.focusLastFrameAt = now;
    ++session_.focusFrames;
}

void ICPtpLiveView::keepFrameSample(const QByteArray &jpeg) {
    // Frames 30, 60, 90, 120 and 150 are kept, so a start leaves at most five samples. The next
    // start counts from 1 again and replaces them.
    if (frameCount_ > 150 || frameCount_ % 30 != 0) return;
    const QString path = QString("%1/lv_probe_%2.jpg").arg(setup_.dataFolder).arg(frameCount_);
    // NewOnly refuses a file that exists, so the sample of an earlier run has to go first.
    // Creating it anew also makes the owner-only permissions apply.
    QFile::remove(path);
    QFile sample(path);
    if (!sample.open(QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner)) return;
    sample.write(jpeg);
    writeDiag(QString("🖼️ 帧采样 #%1: %2B → %3").arg(frameCount_).arg(jpeg.size()).arg(path));
}

void ICPtpLiveView::deliverFrame(const QByteArray &jpeg) {
    // Called on the PTP queue. The epoch is that of the running job, not simply the current one,
    // so a frame pulled for a session that has ended is dropped on arrival.
    const auto deliver = [this, jpeg, epoch = operationEpoch_.value_or(generation()),
                          revision = previewRevision_.load()] {
        if (generation() != epoch || previewRevision_ != revision || !liveViewActive_) return;
        latestFrame_ = Frame{jpeg, uptime(), epoch};
        if (firstFramePending_.exchange(false)) {
            const auto elapsed = attachUptime_ ? qint64((uptime() - *attachUptime_) * 1000) : 0;
            writeDiag(QString("CAM_LATENCY stage=native_first_frame elapsed_ms=%1").arg(elapsed));
        }
        if (onFrame) onFrame(jpeg);
    };
    QMetaObject::invokeMethod(this, deliver, Qt::QueuedConnection);
}

void ICPtpLiveView::replayRecentFrame() {
    // Whoever asks for a picture that is already running gets the last frame at once, but only if
    // it is younger than 0.15 s. Otherwise the next pull brings one.
    constexpr double stillFresh = 0.15;
    if (latestFrame_ && latestFrame_->epoch == generation() && uptime() - latestFrame_->uptime < stillFresh &&
        liveViewActive_ && onFrame)
        onFrame(latestFrame_->jpeg);
}

void ICPtpLiveView::stopLiveView() {
    // This job is bound to the generation and not to previewRevision_, so raising the revision
    // below stops pulls and frames on their way but not the release of the focus.
    schedulePtp(0, [this] { releasePreparedFocusSync(); });
    ++previewRevision_;
    previewTask_.reset();
    cancelPreviewRecovery();
    latestFrame_.reset();
    if (liveViewActive_.exchange(false))
        ICCameraLog::console(QString("📷 [ICPtp] LiveView 已停止 (frames=%1)").arg(frameCount_));
}
