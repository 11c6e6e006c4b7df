/*
 * Reads and writes the camera's settings on the PTP queue. Reading answers from
 * session_.properties, which is kept up to date by the camera's events; writing sends a value and
 * then watches the same record until the camera reports it back. A session that ends meanwhile
 * gives an empty or false result instead of an exception.
 */
#include "runner/eos/ic_ptp_live_view.h"

// The camera's settings.

QCoro::Task<QVariantList> ICPtpLiveView::getAllPropertyOptions() {
    try {
        co_return co_await onPtpQueue([this] { return session_.properties.adjustableProperties(); });
    } catch (const ICCancelled &) {
        co_return QVariantList();
    }
}

QCoro::Task<QVariant> ICPtpLiveView::getPropertyOptions(quint32 code) {
    if (!connection_) co_return QVariant();
    const auto ask = [this, code] {
        // Up to four rounds of events, then one last look, because the fourth round may have
        // brought the description. If no round brings anything, the pauses add up to 4 × 0.12 =
        // 0.48 s.
        for (int attempt = 0; attempt < 4; ++attempt) {
            const QVariant known = session_.properties.description(code);
            // While live view runs, the event poll brings what is missing.
            if (known.isValid() || liveViewActive_) return known;
            pause(pumpEosEvents(2) ? 0.03 : 0.12);
        }
        return session_.properties.description(code);
    };
    try {
        co_return co_await onPtpQueue(ask);
    } catch (const ICCancelled &) {
        co_return QVariant();
    }
}

QCoro::Task<bool> ICPtpLiveView::setEOSProperty(quint16 code, quint32 value) {
    if (!connection_) co_return false;
    try {
        co_return co_await onPtpQueue([this, code, value] { return writeAndConfirm(code, value); });
    } catch (const ICCancelled &) {
        co_return false;
    }
}

// An accepted value may still be one that the camera does not take, so only its own report counts.
bool ICPtpLiveView::writeAndConfirm(quint16 code, quint32 value) {
    const QString hexCode = "0x" + QString::number(code, 16);
    const QString what = QString("📋 setEOSProperty(%1=%2) ").arg(hexCode).arg(value);
    releasePreparedFocusSync();
    for (int attempt = 1;; ++attempt) {
        const Reply reply = writeProperty(code, value, 8);
        if (reply.ok()) break;
        const QString answer = "0x" + QString::number(reply.code, 16);
        writeDiag(QString("CAM_PARAM rejected property=%1 rc=%2 attempt=%3").arg(hexCode, answer).arg(attempt));
        // Only a busy camera gets a second try, and just one: attempt 2 ends here whatever its
        // code. In quarantine the gate would let no command through, so trying again is pointless.
        if (reply.code != PtpCode::DeviceBusy || attempt > 1 || gate_->quarantined()) {
            writeDiag(what + "rc=" + answer + " FAIL（2次重试后仍失败）");
            return false;
        }
        pumpEosEvents(2);
        pause(0.05);
    }
    std::optional<quint32> reported;
    for (int pass = 0; pass < 3; ++pass) {
        if (pass) pause(0.3);
        pumpEosEvents(2);
        reported = session_.properties.current(code);
        // An empty optional equals no value, so a property that was not reported counts as not
        // confirmed. The camera is asked at once and again after each of two pauses of 0.3 s.
        if (reported != value) continue;
        writeDiag(what + QString("→ 0x2001, 0xC189回报=%1 ✅ 一致").arg(value));
        return true;
    }
    writeDiag(what + (reported ? QString("→ 0x2001, 0xC189回报=%1 ⚠️ 不一致(相机未应用)").arg(*reported)
                               : QString("→ 0x2001, 但0xC189未回报该属性 ⚠️")));
    return false;
}
