/*
 * Carries PTP commands from the queue to the camera and sorts what comes back. sendPTP hands
 * submit to ICCameraPTPTransport::exchange and waits for its result; a timeout or a forgotten
 * session also posts a repair to this object's thread. Callers get a code, which requirePTP turns
 * into an exception where one is wanted. runJob ties each job to the generation it was posted in
 * and holds that in operationEpoch_ while the job runs, so that its commands cannot slip into a
 * later session.
 */
#include "runner/eos/ic_camera_ptp_transport.h"
#include "runner/eos/ic_ptp_live_view.h"

#include <QScopeGuard>

// How PTP commands reach the camera: one after another, each within its session and its time.

namespace {

constexpr quint16 getEvents = 0x9116;
constexpr quint16 getViewFinder = 0x9153;
constexpr quint16 startLiveFocus = 0x9154;
constexpr quint16 endLiveFocus = 0x9160;
constexpr quint16 notReady = 0xA102;

QString hex(quint32 value) { return "0x" + QString::number(value, 16); }

QByteArray container(quint16 operation, const QList<quint32> &parameters) {
    const PtpBytes bytes = ptpCommand(operation, 1, {parameters.constData(), size_t(parameters.size())});
    return {reinterpret_cast<const char *>(bytes.data()), qsizetype(bytes.size())};
}

quint16 responseCode(const QByteArray &response) {
    constexpr qsizetype smallest = 8;
    // A PTP container begins with four bytes of length and two of type, and the code fills bytes 6
    // and 7. Anything shorter than 8 bytes has no code and counts as no answer.
    if (response.size() < smallest) return ICPtpCode::NoAnswer;
    return ptpRead16({reinterpret_cast<const uint8_t *>(response.constData()), size_t(response.size())}, 6);
}

// On the GUI thread. The answer comes on the camera's, and maybe after everything else is gone.
void submit(const PtpCamera &camera, quint16 operation, const QList<quint32> &parameters, const QByteArray &dataOut,
            const std::shared_ptr<ICLateEvents> &lateEvents, const ICCameraPTPTransport::Answer &answer) {
    camera->sendCommand(
        container(operation, parameters), dataOut, [answer, operation, lateEvents](const PtpReply &reply) {
            if (!reply.error) {
                // The answer is refused when nobody waits for it any more, as after a timeout.
                // Events in such a reply are put aside instead of being dropped; lateEvents is
                // shared, so it is still there even if the live view is gone.
                const bool wasAwaited = answer(responseCode(reply.response), reply.data);
                if (!wasAwaited && operation == getEvents) lateEvents->add(reply.data);
                return;
            }
            ICCameraLog::console(QString("CAM_PTP_ERROR op=%1 domain=%2 code=%3")
                                     .arg(hex(operation), reply.error->domain)
                                     .arg(reply.error->code));
            answer(reply.error->code == PtpReply::sessionEndedCode ? ICPtpCode::Stale : ICPtpCode::NoAnswer, {});
        });
}

} // namespace

ICPtpLiveView::Reply ICPtpLiveView::sendPTP(quint16 operation, const QList<quint32> &parameters, double timeout,
                                            const QByteArray &dataOut) {
    // Inside a job its own epoch counts, so a job that outlives its session gets Stale here before
    // the new session's camera is touched. Outside a job the current generation stands in.
    const quint64 epoch = operationEpoch_.value_or(generation());
    if (epoch != generation()) return {ICPtpCode::Stale};
    if (!session_.camera) {
        writeDiag("⚠️ sendPTP " + hex(operation) + " DEVICE NIL → 0xFFFE");
        return {ICPtpCode::NoCamera};
    }
    const bool logged =
        firstFramePending_ || captureActive_ || operation == startLiveFocus || operation == endLiveFocus;
    const double start = uptime();
    // longestAnswer_ can only shorten the caller's limit. With 8 s asked for and 2 s set, the
    // command gets patience(2); when it is empty, the caller's 8 s stand.
    const double limit = patience(std::min(timeout, longestAnswer_.value_or(timeout)));
    const auto result =
        ICCameraPTPTransport::exchange(gate_, epoch, std::chrono::milliseconds(qint64(limit * 1000)), this,
                                       [camera = session_.camera, operation, parameters, dataOut,
                                        lateEvents = lateEvents_](const ICCameraPTPTransport::Answer &answer) {
                                           submit(camera, operation, parameters, dataOut, lateEvents, answer);
                                       });

    const QString timing = QString(" queue_ms=%1 sdk_ms=%2").arg(result.queueMs).arg(result.exchangeMs);
    if (result.timedOut) {
        const bool quarantined = gate_->quarantined();
        writeDiag(
            QString("PTP transport timeout op=%1 submitted=%2%3 quarantined=%4")
                .arg(hex(operation), result.submitted ? "true" : "false", timing, quarantined ? "true" : "false"));
        // A command that was never submitted has not reached the camera. Unless the gate is in
        // quarantine as well, such a timeout leaves nothing to recover from.
        if (result.submitted || quarantined)
            QMetaObject::invokeMethod(
                this, [this, epoch, operation] { recoverFromTimeout(epoch, operation); }, Qt::QueuedConnection);
    }
    // Not in a capture, whose photo may be here already: the next command finds out as well.
    if (result.code == PtpCode::SessionNotOpen && !captureActive_)
        QMetaObject::invokeMethod(
            this, [this, epoch, camera = session_.camera] { renewSession(epoch, camera); }, Qt::QueuedConnection);
    if (logged) logCommand(operation, result.code, QString::number(qint64((uptime() - start) * 1000)) + timing);
    return {result.code, result.data, result.submitted};
}

void ICPtpLiveView::logCommand(quint16 operation, quint16 code, const QString &timing) {
    // A camera that warms up answers "not ready" dozens of times.
    const bool empty = operation == getViewFinder && code == notReady;
    if (operation == getViewFinder) loggedEmptyFrames_ = empty ? loggedEmptyFrames_ + 1 : 0;
    // In a row of not-ready answers the 1st, 40th, 80th and so on are logged. Any other answer to
    // the same operation sets the count back to 0, so the next row shows its beginning again.
    if (empty && loggedEmptyFrames_ != 1 && loggedEmptyFrames_ % 40 != 0) return;
    writeDiag(QString("CAM_COMMAND op=%1 elapsed_ms=%2 rc=%3").arg(hex(operation), timing, hex(code)));
}

// The connection is kept. Pulls and event polling stop, the last frame is dropped so that it
// cannot be replayed, and the recovery brings the picture back. A timeout from a generation that
// is over changes nothing.
void ICPtpLiveView::recoverFromTimeout(quint64 epoch, quint16 operation) {
    if (generation() != epoch) return;
    liveViewActive_ = false;
    stopEventPolling();
    latestFrame_.reset();
    writeDiag("CAM_RECOVERY transport_timeout_in_place op=" + hex(operation));
    schedulePreviewRecovery("相机通信超时，正在原地恢复");
}

// The camera has forgotten our session. It gets a new one as if it had just been plugged in.
void ICPtpLiveView::renewSession(quint64 epoch, const PtpCamera &camera) {
    if (generation() != epoch || closingSession_) return;
    writeDiag("CAM_RECOVERY session_forgotten");
    loseDevice(camera, true);
}

ICPtpLiveView::Reply ICPtpLiveView::writeProperty(quint16 code, quint32 value, double timeout) {
    // Code and value travel in the data phase, which is why the parameter list is empty.
    return sendPTP(0x9110, {}, timeout, ICCanonPropertyPacket::encode(code, value));
}

void ICPtpLiveView::requirePTP(quint16 code, const QString &operation) {
    if (code != PtpCode::Ok) throw ICPtpError(code, operation + " failed (" + hex(code) + ")");
}

// False means that the job's generation is over and the work was not done. The guard clears
// operationEpoch_ even when the work throws; otherwise later commands would be held to an epoch
// that is not theirs.
bool ICPtpLiveView::runJob(quint64 epoch, const std::function<void()> &work) {
    if (generation() != epoch) return false;
    operationEpoch_ = epoch;
    const auto end = qScopeGuard([this] { operationEpoch_.reset(); });
    work();
    return true;
}

void ICPtpLiveView::schedulePtp(double after, std::function<void()> work) {
    // The generation is noted when the job is posted, not when it is due, so a job that waits past
    // the end of its session is skipped. Nobody awaits it, so its exceptions end in the log.
    ptpQueue_.postAfter(paced(after), [this, work = std::move(work), epoch = generation()] {
        try {
            runJob(epoch, work);
        } catch (const std::exception &error) {
            writeDiag(QString("PTP job failed error=") + error.what());
        }
    });
}
