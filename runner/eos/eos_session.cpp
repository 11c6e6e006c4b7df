/*
 * Speaks with one camera over the link: it turns the remote and event modes on and off, changes
 * settings and brings photos over. What the camera tells comes as datasets that are split into
 * records, and these update the property cache, the focus state or the owed photos. Methods that
 * wait therefore read events in a loop and look at that shared state afterwards. Settings changed
 * for shooting are noted in the shared memory first and written back while the remote mode is
 * still on. A photo that we want is downloaded, saved and then confirmed, in this order.
 */
#include "runner/eos/eos_session.h"

#include "platform/photo_folder/photo_folder.h"
#include "runner/eos/ic_canon_codes.h"

#include <QScopeGuard>
#include <algorithm>

EosSession::EosSession(Setup setup, const PtpCamera &camera, std::shared_ptr<EosMemory> memory)
    : setup_(std::move(setup)), link_(setup_.link), memory_(std::move(memory)) {
    link_.setCamera(camera);
}

void EosSession::enterRemoteMode(double timeout) {
    EosLink::require(link_.send(CanonOperation::SetRemoteMode, {1}, timeout).code, "RemoteMode");
    EosLink::require(link_.send(CanonOperation::SetEventMode, {1}, 2).code, "EventMode");
}

// The answers are logged but not checked, so a refused step does not keep the later ones from
// being sent.
void EosSession::leaveRemoteMode() {
    const auto code = [](const EosLink::Reply &reply) { return QString::number(reply.code, 16).toUpper(); };
    const QString frame = code(link_.send(CanonOperation::GetLiveFrame, {0x00100000}, 0.5));
    const QString mode = code(link_.write(CanonProperty::LiveMode, 0, 3));
    const QString output = code(link_.write(CanonProperty::LiveOutput, 0, 3));
    restoreSettings(3);
    releaseButtons();
    const QString remote = code(link_.send(CanonOperation::SetRemoteMode, {0}, 3));
    const QString events = code(link_.send(CanonOperation::SetEventMode, {0}, 3));
    link_.log(QString("CAM_SESSION cleanup frame=%1 mode=%2 output=%3 remote=%4 events=%5")
                  .arg(frame, mode, output, remote, events));
}

// One question with a limit of one second comes first. A silent camera could otherwise cost ten
// seconds, two for each of the two buttons, the live mode, the remote mode and the event mode, and
// two more for each remembered setting.
void EosSession::resetBody() {
    ICCameraLog::console("📷 [ICPtp] 退出前复位相机...");
    if (!link_.send(CanonOperation::GetDeviceInfo, {}, 1).ok())
        return ICCameraLog::console("📷 [ICPtp] 相机无响应 → 跳过复位命令，仅关会话");
    releaseButtons();
    link_.write(CanonProperty::LiveMode, 0, 2);
    restoreSettings(2);
    link_.send(CanonOperation::SetRemoteMode, {0}, 2);
    link_.send(CanonOperation::SetEventMode, {0}, 2);
    ICCameraLog::console("📷 [ICPtp] 相机复位完成");
}

void EosSession::releaseShutter() {
    releaseButtons();
    readEvents(1);
}

// Also of a session that broke off while the camera focused.
void EosSession::releaseButtons() {
    link_.send(CanonOperation::ReleaseShutter, {CanonShutter::Full}, 2);
    link_.send(CanonOperation::ReleaseShutter, {CanonShutter::Half}, 2);
}

void EosSession::keepAlive() {
    const auto reply = link_.send(CanonOperation::GetDeviceInfo, {}, 2);
    if (reply.ok()) return poll(); // a photo may still come
    ICCameraLog::console("📷 [ICPtp] Keep-alive ⚠️ GetDeviceInfo → 0x" + QString::number(reply.code, 16));
}

// Events come first, since they bring the photos and settings that the next steps look at.
// Rescuing may read more events, so changes are reported last.
void EosSession::poll() {
    readEvents(3);
    rescueOwedPhotos();
    if (properties_.takeChanged()) setup_.changed(properties_.report());
}

// What the camera reports, always asked for.

bool EosSession::readEvents(double timeout) {
    constexpr qsizetype smallestDataset = 8;
    const auto reply = link_.send(CanonOperation::GetEvents, {}, timeout);
    // Applied before the new answer, and even when that one failed. Where both report the same
    // property, the new answer must have the last word.
    for (const QByteArray &late : link_.takeLateEvents())
        apply(late);
    return reply.ok() && reply.data.size() >= smallestDataset && apply(reply.data);
}

// What is already reported needs no question, and with zero seconds none is asked. The deadline is
// looked at between passes, so the last read may run up to 3 seconds past it. The condition can be
// called twice in a pass and must bear that.
bool EosSession::awaitReport(double seconds, double interval, const std::function<bool()> &reported) {
    for (const double deadline = EosClock::now() + seconds; !reported();) {
        if (EosClock::now() >= deadline) return false;
        link_.requireAlive();
        readEvents(3);
        if (!reported()) link_.clock.pause(interval);
    }
    return true;
}

bool EosSession::apply(const QByteArray &dataset) {
    const auto records = ICCanonRecord::split(dataset);
    QStringList summary;
    for (const ICCanonRecord &record : records) {
        summary << QString("0x%1:%2B").arg(QString::number(record.type, 16).toUpper()).arg(record.size());
        apply(record);
    }
    if (records.size() > 1)
        logOnce(summary.join('|'), QString("📨 事件集 %1B → [%2]").arg(dataset.size()).arg(summary.join(", ")));
    return !records.isEmpty();
}

// From outside: it is shown to people, in one line.
static QString shortText(const QByteArray &field) {
    constexpr int longest = 60;
    return QString::fromUtf8(field.constData(), qstrnlen(field.constData(), size_t(field.size())))
        .simplified()
        .left(longest);
}

static QString hexOf(quint32 code) {
    return QString("0x%1").arg(QString::number(code, 16).toUpper().rightJustified(4, '0'));
}

// The size limits cover the last word that is read: word 12 ends at byte 16, word 16 at byte 20. A
// property record that is too short falls through to the branches below.
void EosSession::apply(const ICCanonRecord &record) {
    if (record.type == CanonEvent::FocusReport) return applyFocusReport(record);
    if (record.type == CanonEvent::PropertyOptionsChanged && record.size() >= 20) return applyOptions(record);
    if (record.type == CanonEvent::PropertyChanged && record.size() >= 16) {
        // The lens name is text from byte 12 on; setCurrent would be given its first four bytes as
        // a number.
        if (record.word(8) == CanonProperty::LensName) return properties_.setLens(shortText(record.bytes.mid(12)));
        properties_.setCurrent(record.word(8), record.word(12));
        const QString change = QString("%1=%2").arg(hexOf(record.word(8))).arg(record.word(12));
        return logOnce(change, "🔧 属性变更 " + change);
    }
    if (const auto notice = ICCanonCaptureProtocol::object(record)) {
        if (!owed().announce(*notice)) confirm(*notice);
        return;
    }
    const QString type = QString::number(record.type, 16);
    // The key is the type alone, so the first record of a type is shown for all later ones. 67
    // bytes fill the 200 characters: 134 digits and 66 spaces.
    logOnce("type " + type, QString("❓ 未知事件 code=0x%1 size=%2 hex=[%3]")
                                .arg(type)
                                .arg(record.size())
                                .arg(QString(record.bytes.left(67).toHex(' ').toUpper()).left(200)));
}

void EosSession::applyOptions(const ICCanonRecord &record) {
    const quint32 code = record.word(8);
    // The camera's own count does not lead beyond the record's end: 32 bytes that claim 10 values
    // give (32 - 20) / 4 = 3.
    const qsizetype count = std::min<qsizetype>(record.word(16), (record.size() - 20) / 4);
    QList<quint32> values;
    QStringList texts;
    for (qsizetype i = 0; i < count; ++i) {
        values << record.word(20 + 4 * i);
        texts << QString::number(values.last());
    }
    properties_.setOptions(code, values);
    logOnce("options " + hexOf(code),
            QString("🔧 值域 %1 type=%2 → [%3]").arg(hexOf(code)).arg(record.word(12)).arg(texts.join(", ")));
}

void EosSession::applyFocusReport(const ICCanonRecord &record) {
    // The layout of the report is itself a property, so reports that come before it is known are
    // dropped.
    const auto layout = properties_.current(CanonProperty::FocusReportLayout);
    const auto status = layout ? ICCanonFocusProtocol::status(record, *layout) : std::nullopt;
    if (!status) return;
    // The status follows each readable report, the outcome does not: after 1 and then 2, the
    // status is 2 and the outcome still Focused.
    focus_.status = status;
    // The first word on an attempt stands.
    if (focus_.outcome == FocusOutcome::Pending && (*status == 1 || *status == 2))
        focus_.outcome = *status == 1 ? FocusOutcome::Focused : FocusOutcome::Failed;
    link_.log(QString("CAM_FOCUS version=%1 status=%2").arg(*layout).arg(*status));
}

// Cameras repeat themselves for days.
void EosSession::logOnce(const QString &key, const QString &message) {
    constexpr int most = 10'000; // some properties have a new value every second
    if (logged_.contains(key)) return;
    if (logged_.size() >= most) logged_.clear();
    logged_.insert(key);
    link_.log(message);
}

// The camera's settings. It can't be asked for one: it reports what has changed since the last question.

QVariantList EosSession::readProperties() {
    readEvents(3);
    return properties_.adjustableProperties();
}

// Reads at least once, and returns a known value even if that read brought nothing. With 3
// attempts and no report there are three reads and two pauses.
QVariant EosSession::readProperty(quint32 code, int attempts) {
    for (int attempt = 1;; ++attempt) {
        const bool hasNews = readEvents(2);
        const QVariant known = properties_.description(code);
        if (known.isValid() || !link_.isAlive() || attempt >= attempts) return known;
        link_.clock.pause(hasNews ? 0.03 : 0.12);
    }
}

// An accepted value may still be one that the camera does not take, so only its own report counts.
bool EosSession::writeAndConfirm(quint16 code, quint32 value) {
    const QString hexCode = "0x" + QString::number(code, 16);
    const QString what = QString("📋 setEOSProperty(%1=%2) ").arg(hexCode).arg(value);
    for (int attempt = 1;; ++attempt) {
        const auto reply = link_.write(code, value, 8);
        if (reply.ok()) break;
        const QString answer = "0x" + QString::number(reply.code, 16);
        link_.log(QString("CAM_PARAM rejected property=%1 rc=%2 attempt=%3").arg(hexCode, answer).arg(attempt));
        // Busy is the one answer that gets a second try. Another refusal, a second busy or a dead
        // link ends it here.
        if (reply.code != PtpCode::DeviceBusy || attempt > 1 || !link_.isAlive()) {
            link_.log(what + "rc=" + answer + " FAIL（2次重试后仍失败）");
            return false;
        }
        readEvents(2);
        link_.clock.pause(0.05);
    }
    std::optional<quint32> reported;
    for (int pass = 0; pass < 3; ++pass) {
        if (pass) link_.clock.pause(0.3);
        readEvents(2);
        reported = properties_.current(code);
        // A property that was not reported is an empty optional, which equals no value, so it goes
        // on to the next pass too.
        if (reported != value) continue;
        link_.log(what + QString("→ 0x2001, 0xC189回报=%1 ✅ 一致").arg(value));
        return true;
    }
    link_.log(what + (reported ? QString("→ 0x2001, 0xC189回报=%1 ⚠️ 不一致(相机未应用)").arg(*reported)
                               : QString("→ 0x2001, 但0xC189未回报该属性 ⚠️")));
    return false;
}

void EosSession::directPhotosTo(quint32 destination) {
    const auto current = [this] { return properties_.current(CanonProperty::Destination); };
    // A destination that is not known yet counts as different and gets written. The old one is
    // remembered before the write, while the cache still holds it.
    if (current() == destination) return;
    rememberSetting(CanonProperty::Destination);
    const QByteArray wish = ICCanonPropertyPacket::encode(CanonProperty::Destination, destination);
    EosLink::require(link_.sendWhenFree(CanonOperation::SetProperty, {}, 3, wish).code, "设置电脑传图目标");
    if (!awaitReport(link_.clock.patience(2), 0.03, [&] { return current() == destination; }))
        throw Problem("相机未确认电脑传图目标，已停止拍摄");
}

void EosSession::rememberSetting(quint16 code) {
    const auto current = properties_.current(code);
    // The first value stands: after changes from 2 to 4 and then to 6, restoreSettings still
    // writes 2. A value that was not reported is not remembered.
    if (current && !memory_->settings.contains(code)) memory_->settings[code] = *current;
}

void EosSession::restoreSettings(double timeout) {
    using Setting = QMap<quint16, quint32>::iterator;
    // Settings that the camera accepts leave the memory; the others stay there for another try.
    memory_->settings.removeIf([&](Setting old) { return link_.write(old.key(), old.value(), timeout).ok(); });
}

// Photos.

QByteArray EosSession::download(const OwedPhotos::Notice &notice) {
    constexpr quint32 largestPhoto = 0x10000000, largestChunk = 0x100000;
    owed().want(notice);
    QByteArray photo;
    // Without a size the photo is fetched in one piece, and the loop below does not run.
    if (!notice.byteCount) {
        const auto whole = link_.sendWhenFree(CanonOperation::GetObject, {notice.handle}, 60);
        EosLink::require(whole.code, "下载照片");
        photo = whole.data;
    } else if (notice.byteCount > largestPhoto) {
        throw Problem("相机返回异常照片大小");
    }
    photo.reserve(notice.byteCount);
    while (photo.size() < notice.byteCount) {
        link_.requireAlive();
        const auto held = quint32(photo.size());
        // The bytes held so far are also the offset of the next chunk. A photo of 2,500,000 bytes
        // comes as 1,048,576 twice and then 402,848.
        const quint32 wanted = std::min(notice.byteCount - held, largestChunk);
        const auto chunk = link_.sendWhenFree(CanonOperation::GetPartialObject, {notice.handle, held, wanted}, 15);
        EosLink::require(chunk.code, "下载照片分块");
        // Empty chunks would keep the loop going for ever, and too long a one would exceed the
        // announced size.
        if (chunk.data.isEmpty() || chunk.data.size() > wanted) throw Problem("照片下载数据不完整");
        photo += chunk.data;
    }
    if (photo.isEmpty()) throw Problem("相机返回空照片");
    return photo;
}

// Once the photo is on the disk it counts, whatever the camera answers to the confirmation.
QString EosSession::save(const OwedPhotos::Notice &notice, const QByteArray &photo) {
    // If this throws, the photo is neither kept nor confirmed, so a later rescue can fetch it
    // again.
    const QString path = savePhoto(setup_.photoFolder, notice.fileName, photo);
    if (liesInMemory(path)) link_.log("CAM_CAPTURE no room for a copy path=" + setup_.photoFolder);
    owed().keep(notice);
    confirm(notice);
    return path;
}

void EosSession::confirm(const OwedPhotos::Notice &notice) {
    if (!notice.isTransfer) return;
    const auto reply = link_.send(CanonOperation::ConfirmTransfer, {notice.handle}, 5);
    if (!reply.ok())
        link_.log(QString("CAM_CAPTURE confirmation refused handle=%1 rc=0x%2")
                      .arg(notice.handle)
                      .arg(QString::number(reply.code, 16)));
}

// Photos that the camera announced when nobody waited for them any more, or whose download broke off, and the RAW files
// beside our JPEGs. The camera waits until each is confirmed.
void EosSession::rescueOwedPhotos() {
    constexpr double untilThereIsRoom = 30;
    if (owed().shotIsOpen() && !link_.isShooting) readEvents(1);
    const QList<OwedPhotos::Photo> late = owed().takeLate();
    if (EosClock::now() < rescueAgainAt_) return;
    for (const OwedPhotos::Photo &photo : late)
        try {
            rescue(photo);
        } catch (const Problem &problem) {
            link_.log("CAM_CAPTURE late photo not here error=" + problem.logged());
            if (!link_.isAlive() || problem.code() == EosProblem::busy) return; // it has them still
            if (problem.code() == photoNotSaved) {
                rescueAgainAt_ = EosClock::now() + untilThereIsRoom * link_.clock.pace;
                return;
            }
            // Any other problem is taken as this photo's own, so it is marked and the loop goes on
            // to the next.
            owed().refused(photo.notice);
        }
}

void EosSession::rescue(const OwedPhotos::Photo &photo) {
    if (owed().isNeedless(photo)) {
        confirm(photo.notice);
        return owed().forget(photo.notice);
    }
    const QString path = save(photo.notice, download(photo.notice));
    if (photo.notice.mayBeJpeg()) owed().closeShot();
    link_.log("CAM_CAPTURE late photo saved path=" + path);
    setup_.rescued({{"path", path},
                    {"inMemory", liesInMemory(path)},
                    {"shotId", photo.shot.id},
                    {"takenAt", photo.shot.firedAt.toMSecsSinceEpoch()}});
}

// One that hangs must be freed all the same, so no answer may take long.
void EosSession::fetchOwedPhotos() {
    // The guard lifts the limit again however the rescue ends.
    link_.longestAnswer = 5;
    const auto end = qScopeGuard([this] { link_.longestAnswer.reset(); });
    // The wait after a failed write is dropped, as there may be no later chance.
    rescueAgainAt_ = 0;
    rescueOwedPhotos();
}
