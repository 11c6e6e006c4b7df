/*
 * Runs live view as work on the link's queue: start() switches the camera's output on and waits
 * for a first picture, then each pull schedules the next. A reply goes to judgeFrame(), and to
 * judgeFailure() if that finds it unusable; either gives the delay to the next pull or ends the
 * chain. The revision and loop_ tell a queued pull whether it is still wanted. fail() ends live
 * view and tells the owner, while restore() only sets the camera up again after a shot.
 */
#include "runner/eos/eos_preview.h"

#include "runner/eos/ic_camera_ptp_transport.h"

#include <QFile>
#include <algorithm>
#include <cmath>

namespace {

constexpr quint32 wholeFrame = 0x00100000;

// Busy passes as well, so a camera that is still working doesn't make the start fail.
bool isAccepted(quint16 code) { return code == PtpCode::Ok || code == PtpCode::DeviceBusy; }

void require(quint16 code, const QString &operation) {
    // Picked out first, because EosLink::require() would report it as an ordinary refusal.
    if (code == PtpCode::OperationNotSupported)
        throw Problem("这台相机不支持实时预览", EosProblem::noLiveView, operation);
    if (!isAccepted(code)) EosLink::require(code, operation);
}

QString asText(const QList<quint32> &values) {
    QStringList texts;
    for (const quint32 value : values)
        texts << QString::number(value);
    return '[' + texts.join(", ") + ']';
}

} // namespace

void EosPreview::requireWanted(quint64 revision) const {
    // Outside of queue work isCurrent() is false, so this throws there too.
    if (!setup_.link.isCurrent() || setup_.state.revision != revision) throw ICCancelled();
}

void EosPreview::start(const ICCameraCompatibilityProfile &profile, quint64 revision) {
    requireWanted(revision);
    profile_ = profile;
    switchOn();
    awaitFirstFrame(revision);
}

void EosPreview::switchOn() {
    EosLink &link = setup_.link;
    // Canon EOS cameras announce property values and their allowed choices as events, so these are
    // read before the options are looked up.
    session_.readEvents(3);
    const auto options = session_.properties().options(CanonProperty::LiveOutput);
    auto output = ICCameraPreviewPolicy::pcOutput(options);
    if (!output) throw Problem("相机未提供电脑实时预览输出");

    quint16 code = link.write(CanonProperty::LiveOutput, *output, 1).code;
    // Only an answer from the camera itself is worth a second try with another output; codes from
    // Stale upward mean that the link failed.
    const bool cameraRefused = !isAccepted(code) && code < ICPtpCode::Stale;
    if (cameraRefused && output != CanonLiveOutput::Computer) {
        output = CanonLiveOutput::Computer;
        code = link.write(CanonProperty::LiveOutput, *output, 1).code;
    }
    require(code, "EVF output");
    // Kept for restore(), which writes the same output after a shot.
    output_ = *output;
    require(link.write(CanonProperty::LiveMode, 1, 1).code, "EVF mode");
    require(link.write(CanonProperty::LiveOutput, output_, 1).code, "EVF output after mode");
    link.log(QString("CAM_LATENCY stage=evf_config output=%1 advertised=%2").arg(output_).arg(asText(options)));
}

// A camera that refuses shoots all the same.
void EosPreview::switchOff() { setup_.link.write(CanonProperty::LiveOutput, 0, 3); }

void EosPreview::awaitFirstFrame(quint64 revision) {
    const EosLink &link = setup_.link;
    const double budget = profile_.firstFrameBudget;
    const double deadline = EosClock::now() + link.clock.patience(budget);
    setup_.link.log(QString("CAM_LATENCY stage=evf_enabled first_frame_budget_ms=%1").arg(budget * 1000));
    for (;;) {
        requireWanted(revision);
        const auto reply = setup_.link.send(CanonOperation::GetLiveFrame, {wholeFrame}, 1);
        const QByteArray jpeg = reply.ok() ? extractJPEG(reply.data) : QByteArray();
        if (!jpeg.isEmpty()) {
            failedPulls_ = emptyPulls_ = 0;
            setup_.state.frames = 1;
            // Set before the revision is compared once more. If a stop changed the revision while
            // the frame was being fetched, isLive would otherwise stay on with nobody to clear it.
            setup_.state.isLive = true;
            if (setup_.state.revision != revision) setup_.state.isLive = false; // stopped in this very moment
            requireWanted(revision);
            // Pulls still queued from an earlier loop now fail their check, so two chains never
            // run side by side.
            ++loop_;
            deliver(jpeg);
            return schedulePull(0);
        }
        // Not ready, busy and an Ok without a picture all mean "not yet"; anything else ends the
        // wait with a Problem.
        if (!isAccepted(reply.code) && reply.code != CanonResponse::NotReady) EosLink::require(reply.code, "EVF frame");
        link.clock.pause(0.02);
        if (EosClock::now() < deadline) continue;
        setup_.link.log(QString("CAM_LATENCY stage=first_frame_timeout budget_ms=%1").arg(budget * 1000));
        throw Problem("相机已连接，但尚未输出预览画面");
    }
}

void EosPreview::schedulePull(double after) {
    // Both values are taken now and compared when the pull is due, so a stop or restart in between
    // silently ends this chain.
    const auto pullIfWanted = [this, revision = setup_.state.revision.load(), loop = loop_] {
        if (setup_.state.isLive && setup_.state.revision == revision && loop_ == loop) pull();
    };
    setup_.link.post(pullIfWanted, after);
}

void EosPreview::pull() {
    const double start = EosClock::now();
    const auto reply = setup_.link.send(CanonOperation::GetLiveFrame, {wholeFrame}, 1);
    // The epoch ended during the command, so its reply is not counted as a failure.
    if (!setup_.link.isCurrent()) return;
    // Back to unpaced seconds, the unit of the intervals, since post() applies the pace to the
    // delay again.
    const double elapsed = (EosClock::now() - start) / setup_.link.clock.pace;
    // The time the pull took is part of the interval: with 0.05 s and a pull of 0.02 s the next
    // starts after 0.03 s, and after a slower pull at once.
    if (const auto interval = judgeFrame(reply)) return schedulePull(std::max(*interval - elapsed, 0.0));
    if (const auto backOff = judgeFailure(reply)) schedulePull(*backOff);
}

// Seconds from the start of this pull to the next one. Nothing: it brought no usable answer.
std::optional<double> EosPreview::judgeFrame(const EosLink::Reply &reply) {
    constexpr qsizetype smallestPicture = 101;
    constexpr int threeSecondsWithoutAFrame = 75;
    if (reply.code == CanonResponse::NotReady) {
        failedPulls_ = 0;
        // 75 empty answers without a picture between them make three seconds when the interval is
        // 0.04 s.
        if (++emptyPulls_ >= threeSecondsWithoutAFrame) return {};
        return profile_.emptyFrameInterval;
    }
    if (reply.code == PtpCode::DeviceBusy) {
        // Busy alone never ends live view, but a real failure after it goes on from the raised
        // count.
        ++failedPulls_;
        return 0.03;
    }
    // An Ok with fewer than 101 bytes is treated as a failure too.
    if (!reply.ok() || reply.data.size() < smallestPicture) return {};

    failedPulls_ = emptyPulls_ = 0;
    const QByteArray jpeg = extractJPEG(reply.data);
    // The camera did answer, so both counts are cleared already; it is asked again soon and no
    // frame is counted.
    if (jpeg.isEmpty()) return 0.02;
    ++setup_.state.frames;
    const double now = EosClock::now();
    flow_ = {flow_.frames + 1, std::max(flow_.longestGap, now - flow_.lastAt), now};
    if (!setup_.sampleFolder.isEmpty()) keepSample(jpeg);
    deliver(jpeg);
    return profile_.frameInterval;
}

// Seconds to wait before the next try. Nothing: live view has ended, and its recovery is on the way.
std::optional<double> EosPreview::judgeFailure(const EosLink::Reply &reply) {
    constexpr int warningAt = 15, endAt = 30;
    // Comes here only after judgeFrame() has counted 75 empty answers.
    if (reply.code == CanonResponse::NotReady) {
        setup_.link.log("LiveView stopped after 3 seconds without a fresh frame");
        fail("相机已停止输出预览帧，正在恢复");
        return {};
    }
    ++failedPulls_;
    if (failedPulls_ == warningAt)
        setup_.link.log("⚠️ 拉帧连续失败 15 次（退避中）rc=0x" +
                        QString::number(reply.code, 16).toUpper());
    if (failedPulls_ >= endAt) {
        setup_.link.log("LiveView stopped after repeated transport failures");
        fail("相机预览通信异常");
        return {};
    }
    // Doubles from 0.1 s for the first failure to 1.6 s for the fifth; from the sixth on 3.2 is
    // cut to 2 s. Without busy answers, the 29 waits before the end add up to about 51 s.
    return std::min(2.0, 0.05 * std::exp2(std::min(failedPulls_, 6)));
}

void EosPreview::deliver(const QByteArray &jpeg) {
    // From now on send() logs only focus commands and those of a shot.
    setup_.link.hasShownFrames = true;
    setup_.frame(jpeg);
}

void EosPreview::keepSample(const QByteArray &jpeg) {
    const int number = setup_.state.frames;
    // Keeps frames 30, 60, 90, 120 and 150, five at most per count.
    if (number > 150 || number % 30 != 0) return;
    const QString path = QString("%1/lv_probe_%2.jpg").arg(setup_.sampleFolder).arg(number);
    // NewOnly refuses an existing file, so an older sample has to go first.
    QFile::remove(path);
    QFile sample(path);
    if (!sample.open(QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner)) return;
    sample.write(jpeg);
    setup_.link.log(QString("🖼️ 帧采样 #%1: %2B → %3").arg(number).arg(jpeg.size()).arg(path));
}

void EosPreview::restore() {
    // Mode before output, as in switchOn(), and no output if the mode fails. Unlike there, busy
    // counts as a failure.
    const bool on = setup_.link.write(CanonProperty::LiveMode, 1, 3).ok() &&
                    setup_.link.write(CanonProperty::LiveOutput, output_, 3).ok();
    if (!on) return fail("拍摄后恢复预览失败，正在重试");
    failedPulls_ = emptyPulls_ = 0;
    setup_.link.log(QString("CAM_CAPTURE preview_restored output=%1").arg(output_));
}

void EosPreview::fail(const QString &reason) {
    // Cleared before the owner is told, so pulls that are still queued drop out.
    setup_.state.isLive = false;
    setup_.failed(reason);
}
