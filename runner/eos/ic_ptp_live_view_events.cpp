/*
 * Asks the camera for its event dataset, splits it into records and files them in session_:
 * property values, permitted values, focus results and notices of photos. pollEvents does this by
 * timer during live view and passes changed properties on to the application. pumpEosEvents is the
 * single step beneath it, also used by the capture preparation when it needs a fresh value at
 * once. Repeated messages are kept out of the log by logOnce.
 */
#include "runner/eos/ic_ptp_live_view.h"

#include <algorithm>

// What the camera reports, always asked for: changed settings, focus, new photos.

void ICPtpLiveView::startEventPolling() {
    eventPollTimer_.start(paced(1.2));
    ICCameraLog::console("📷 [ICPtp] 属性事件泵已启动 (每 1.2s)");
}

void ICPtpLiveView::pollEvents() {
    if (!liveViewActive_) return;
    pumpEosEvents(3);
    // After the pump, so that notices which have just come in are already in session_.owed.
    rescueOwedPhotos();
    if (!session_.properties.takeChanged()) return;
    const QVariantMap payload{{"properties", session_.properties.adjustableProperties()}};
    // The payload is built now but sent later from the object's own thread. The epoch is compared
    // there, so that properties of an ended session are not published.
    const auto publish = [this, payload, epoch = operationEpoch_] {
        if (epoch == generation()) send("iccPropertiesChanged", payload);
    };
    QMetaObject::invokeMethod(this, publish, Qt::QueuedConnection);
}

bool ICPtpLiveView::pumpEosEvents(double timeout) {
    constexpr qsizetype smallestDataset = 8;
    const Reply reply = sendPTP(0x9116, {}, timeout);
    // Late datasets are parsed before the fresh answer, so that an older value cannot overwrite a
    // newer one. They are applied even if this request failed, though the return value speaks of
    // the new answer alone.
    for (const QByteArray &late : lateEvents_->take())
        parseEosEventDataset(late);
    return reply.ok() && reply.data.size() >= smallestDataset && parseEosEventDataset(reply.data);
}

bool ICPtpLiveView::parseEosEventDataset(const QByteArray &dataset) {
    const auto records = ICCanonRecord::split(dataset);
    QStringList summary;
    for (const ICCanonRecord &record : records) {
        // Gives for example 0xC189:16B. The joined list is the log key, so a dataset of the same
        // types and sizes is logged once, whatever its values.
        summary << QString("0x%1:%2B").arg(QString::number(record.type, 16).toUpper()).arg(record.size());
        applyRecord(record);
    }
    if (records.size() > 1)
        logOnce(summary.join('|'), QString("📨 事件集 %1B → [%2]").arg(dataset.size()).arg(summary.join(", ")));
    return !records.isEmpty();
}

// The code stands at byte 8 in value and option records. A value follows at 12; options have their
// count at 16 and the values from 20 on.
void ICPtpLiveView::applyRecord(const ICCanonRecord &record) {
    constexpr quint32 valueChanged = 0xC189, optionsChanged = 0xC18A, focusChanged = 0xC1A5;
    const quint32 code = record.word(8);
    const QString hexCode = QString("0x%1").arg(QString::number(code, 16).toUpper().rightJustified(4, '0'));
    if (record.type == focusChanged) return applyFocusReport(record);
    if (record.type == valueChanged && record.size() >= 16) {
        session_.properties.setCurrent(code, record.word(12));
        const QString change = QString("%1=%2").arg(hexCode).arg(record.word(12));
        return logOnce(change, "🔧 属性变更 " + change);
    }
    if (record.type == optionsChanged && record.size() >= 20) {
        // The count is the camera's claim and is capped by what the record holds. With 32 bytes
        // there is room for (32 - 20) / 4 = 3 values, even if it says 10.
        const qsizetype count = std::min<qsizetype>(record.word(16), (record.size() - 20) / 4);
        QList<quint32> values;
        QStringList texts;
        for (qsizetype i = 0; i < count; ++i) {
            values << record.word(20 + 4 * i);
            texts << QString::number(values.last());
        }
        session_.properties.setOptions(code, values);
        // Keyed by the code alone, so later lists for the same property are stored but not logged.
        // Value changes above have the value in their key.
        return logOnce("options " + hexCode,
                       QString("🔧 值域 %1 type=%2 → [%3]").arg(hexCode).arg(record.word(12)).arg(texts.join(", ")));
    }
    if (const auto notice = ICCanonCaptureProtocol::object(record)) return noteObject(*notice);
    const QString type = QString::number(record.type, 16);
    logOnce("type " + type, QString("❓ 未知事件 code=0x%1 size=%2 hex=[%3]")
                                .arg(type)
                                .arg(record.size())
                                .arg(QString(record.bytes.left(67).toHex(' ').toUpper()).left(200)));
}

// A picture may be announced twice: as a new object, and as one that waits to be fetched.
void ICPtpLiveView::noteObject(const Notice &notice) {
    // A photo that is already saved is confirmed, not queued a second time. session_.owed must be
    // set, which takeOver does.
    if (session_.owed->saved.contains(notice.handle)) return confirmTransfer(notice);
    for (QList<Notice> *notices : {&session_.owed->late, &session_.owed->notices}) {
        const auto known = std::ranges::find(*notices, notice.handle, &Notice::handle);
        if (known == notices->end()) continue;
        // Worked out before the entry is overwritten. If a transfer notice without a size is
        // followed by a plain one with 5000 bytes, the entry ends up with 5000 bytes and still as
        // a transfer.
        const bool isTransfer = known->isTransfer || notice.isTransfer;
        if (notice.byteCount) *known = notice;
        known->isTransfer = isTransfer;
        return;
    }
    session_.owed->notices << notice;
}

// Without a reported value for 0xD199 the record cannot be read and is dropped. Status 1 means
// focused and 2 failed; another status is remembered but leaves the attempt pending.
void ICPtpLiveView::applyFocusReport(const ICCanonRecord &record) {
    const auto version = session_.properties.current(0xD199);
    const auto status = version ? ICCanonFocusProtocol::status(record, *version) : std::nullopt;
    if (!status) return;
    session_.lastFocusStatus = status;
    // The first word on an attempt stands.
    if (isFocusPrepared() && session_.focus.outcome == FocusOutcome::Pending && (*status == 1 || *status == 2))
        session_.focus.outcome = *status == 1 ? FocusOutcome::Focused : FocusOutcome::Failed;
    writeDiag(QString("CAM_FOCUS version=%1 status=%2").arg(*version).arg(*status));
}

// Cameras repeat themselves for days.
void ICPtpLiveView::logOnce(const QString &key, const QString &message) {
    constexpr int most = 10'000; // some properties have a new value every second
    if (logged_.contains(key)) return;
    // Keeps the set from growing without end, at the price that old messages may be logged once
    // more.
    if (logged_.size() >= most) logged_.clear();
    logged_.insert(key);
    writeDiag(message);
}
