/*
 * Runs work on a queue that blocks for each PTP command until it is answered, refused or timed
 * out. The gate's generation is the epoch: post() and run() note it, runIn() checks it before the
 * work starts, and send() checks it again before each command. The command itself is submitted on
 * the GUI thread, and its outcome comes back as a response code. What the GUI must hear goes
 * through onGui(), under the same check.
 */
#include "runner/eos/eos_link.h"

#include "runner/eos/ic_camera_ptp_transport.h"
#include "runner/eos/ic_canon_codes.h"
#include "runner/eos/ic_canon_protocol.h"

#include <QScopeGuard>

namespace {

QString hex(quint32 value) { return "0x" + QString::number(value, 16); }

QByteArray container(quint16 operation, const QList<quint32> &parameters) {
    const PtpBytes bytes = ptpCommand(operation, 1, {parameters.constData(), size_t(parameters.size())});
    return {reinterpret_cast<const char *>(bytes.data()), qsizetype(bytes.size())};
}

// The code sits in bytes 6 and 7 of a PTP USB container, so a response under 8 bytes counts as no
// answer.
quint16 responseCode(const QByteArray &response) {
    constexpr qsizetype smallest = 8;
    if (response.size() < smallest) return ICPtpCode::NoAnswer;
    return ptpRead16({reinterpret_cast<const uint8_t *>(response.constData()), size_t(response.size())}, 6);
}

// On the GUI thread. The answer comes on the camera's, and maybe after everything else is gone.
void submit(const PtpCamera &camera, quint16 operation, const QList<quint32> &parameters, const QByteArray &dataOut,
            const std::shared_ptr<ICLateEvents> &lateEvents, const ICCameraPTPTransport::Answer &answer) {
    camera->sendCommand(
        container(operation, parameters), dataOut, [answer, operation, lateEvents](const PtpReply &reply) {
            if (!reply.error) {
                const bool wasAwaited = answer(responseCode(reply.response), reply.data);
                // Nobody waits for this reply any more, but its events would be missed, so they
                // are kept for takeLateEvents(). Late data of other operations is dropped.
                if (!wasAwaited && operation == CanonOperation::GetEvents) lateEvents->add(reply.data);
                return;
            }
            ICCameraLog::console(QString("CAM_PTP_ERROR op=%1 domain=%2 code=%3")
                                     .arg(hex(operation), reply.error->domain)
                                     .arg(reply.error->code));
            // An ended session is told apart from silence, so that the waiting work sees it as
            // outdated.
            answer(reply.error->code == PtpReply::sessionEndedCode ? ICPtpCode::Stale : ICPtpCode::NoAnswer, {});
        });
}

} // namespace

EosLink::EosLink(QObject &gui, std::shared_ptr<ICCameraCommandGate> gate, ICCameraLog &log, EosClock clock,
                 Events events)
    : clock(clock), gui_(gui), gate_(std::move(gate)), log_(log), events_(std::move(events)) {}

bool EosLink::runIn(quint64 epoch, const std::function<void()> &work) {
    // Checked once, at the start. Work that is running when the epoch changes goes on, but its
    // next send() returns Stale.
    if (gate_->generation() != epoch) return false;
    epoch_ = epoch;
    // Also runs when the work throws. An unset epoch_ equals no generation, so isCurrent() is
    // false between two pieces of work.
    const auto end = qScopeGuard([this] { epoch_.reset(); });
    work();
    return true;
}

void EosLink::post(std::function<void()> work, double after) {
    // Follow-up work inherits the epoch of the work that posts it. If work of epoch 4 still runs
    // when the gate is at 5, what it posts is tagged 4 and dropped. epoch_ is read only on the
    // queue's own thread.
    const quint64 epoch = queue_.isCurrent() && epoch_ ? *epoch_ : gate_->generation();
    queue_.postAfter(clock.paced(after), [this, work = std::move(work), epoch] {
        try {
            // Nobody awaits posted work, so an exception can only be logged here; run() hands it
            // to its caller instead.
            runIn(epoch, work);
        } catch (const std::exception &error) {
            log(QString("PTP job failed error=") + error.what());
        }
    });
}

void EosLink::onGui(std::function<void()> work) {
    const quint64 epoch = queue_.isCurrent() && epoch_ ? *epoch_ : gate_->generation();
    // Shares the gate, so that the check itself doesn't need this link to be there still.
    const auto whileItLasts = [gate = gate_, epoch, work = std::move(work)] {
        if (gate->generation() == epoch) work();
    };
    QMetaObject::invokeMethod(&gui_, whileItLasts, Qt::QueuedConnection);
}

void EosLink::setCamera(const PtpCamera &camera) {
    camera_ = camera;
    // Fetched only to be dropped: what came late from the former camera must not be read as the
    // new one's.
    lateEvents_->take();
    loggedEmptyFrames_ = 0;
    hasShownFrames = false;
}

void EosLink::requireAlive() const {
    if (!isAlive()) throw Problem("拍摄期间相机通信已中断，请重新连接", EosProblem::silent);
}

EosLink::Reply EosLink::send(quint16 operation, const QList<quint32> &parameters, double timeout,
                             const QByteArray &dataOut) {
    // Also guards *epoch_ below, which is unset outside of work.
    if (!isCurrent()) return {ICPtpCode::Stale};
    if (!camera_) {
        log("⚠️ sendPTP " + hex(operation) + " DEVICE NIL → 0xFFFE");
        return {ICPtpCode::NoCamera};
    }
    const double start = EosClock::now();
    // longestAnswer only shortens: with 1 set, a timeout of 3 becomes 1 and one of 0.5 stays.
    // Unset, the timeout stands.
    const double limit = clock.patience(std::min(timeout, longestAnswer.value_or(timeout)));
    const auto result =
        ICCameraPTPTransport::exchange(gate_, *epoch_, std::chrono::milliseconds(qint64(limit * 1000)), &gui_,
                                       [camera = camera_, operation, parameters, dataOut,
                                        lateEvents = lateEvents_](const ICCameraPTPTransport::Answer &answer) {
                                           submit(camera, operation, parameters, dataOut, lateEvents, answer);
                                       });

    const QString timing = QString(" queue_ms=%1 sdk_ms=%2").arg(result.queueMs).arg(result.exchangeMs);
    if (result.timedOut) {
        const bool quarantined = gate_->quarantined();
        log(QString("PTP transport timeout op=%1 submitted=%2%3 quarantined=%4")
                .arg(hex(operation), result.submitted ? "true" : "false", timing, quarantined ? "true" : "false"));
        // A command that was never submitted says nothing about the camera, so it is reported only
        // if the gate is quarantined too.
        if (result.submitted || quarantined) onGui([this, operation] { events_.timedOut(operation); });
    }
    // Not in a shot, whose photo may be here already: the next command finds out as well.
    if (result.code == PtpCode::SessionNotOpen && !isShooting)
        onGui([this, camera = camera_] { events_.sessionForgotten(camera); });
    const bool isFocus = operation == CanonOperation::StartLiveFocus || operation == CanonOperation::EndLiveFocus;
    if (!hasShownFrames || isShooting || isFocus) // the log has no room for days of live view
        logCommand(operation, result.code, QString::number(qint64((EosClock::now() - start) * 1000)) + timing);
    return {result.code, result.data, result.submitted};
}

EosLink::Reply EosLink::sendWhenFree(quint16 operation, const QList<quint32> &parameters, double timeout,
                                     const QByteArray &dataOut) {
    constexpr double longest = 3;
    for (const double deadline = EosClock::now() + clock.patience(longest);;) {
        const Reply reply = send(operation, parameters, timeout, dataOut);
        // The deadline is looked at after the answer, so there is at least one try, and the last
        // may end later than the limit. Any code but busy, Stale included, returns at once.
        if (reply.code != PtpCode::DeviceBusy || EosClock::now() > deadline) return reply;
        clock.pause(0.25);
    }
}

void EosLink::logCommand(quint16 operation, quint16 code, const QString &timing) {
    // A camera that warms up answers "not ready" dozens of times.
    const bool empty = operation == CanonOperation::GetLiveFrame && code == CanonResponse::NotReady;
    if (operation == CanonOperation::GetLiveFrame) loggedEmptyFrames_ = empty ? loggedEmptyFrames_ + 1 : 0;
    // Logs the 1st, 40th, 80th and so on of a run of empty frames. Any other answer to
    // GetLiveFrame resets the count, so the next run logs its first again.
    if (empty && loggedEmptyFrames_ != 1 && loggedEmptyFrames_ % 40 != 0) return;
    log(QString("CAM_COMMAND op=%1 elapsed_ms=%2 rc=%3").arg(hex(operation), timing, hex(code)));
}

EosLink::Reply EosLink::write(quint16 property, quint32 value, double timeout) {
    // Property and value travel in the data phase, which is why the parameter list is empty.
    return send(CanonOperation::SetProperty, {}, timeout, ICCanonPropertyPacket::encode(property, value));
}

void EosLink::require(quint16 code, const QString &operation) {
    if (code == PtpCode::Ok) return;
    const QString reason = operation + " → " + hex(code);
    // Has to come before the refusals: codes from Stale upward are the link's own and mean that no
    // usable answer came.
    if (code >= ICPtpCode::Stale) throw Problem("相机没有响应", EosProblem::silent, reason);
    if (code == PtpCode::DeviceBusy) throw Problem("相机正忙", EosProblem::busy, reason);
    throw Problem("相机没有接受操作", {}, reason);
}
