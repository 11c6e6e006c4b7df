/*
 * Drives a Canon by its own commands and learns of settings, photos and focus from the records it
 * returns when asked. readEvents splits an answer into records and keep sorts them into reported_,
 * notices_ and focus_, on which the other methods work. For a shot, fire directs photos to the
 * computer and presses the shutter, awaitPhoto downloads what is announced, and endShot directs
 * photos to the card again. A notice stays at the front of the queue until finishNotice removes
 * it, so a busy camera can be asked again.
 */
#include "ptp/makers/canon_ptp_session.h"

#include <QRegularExpression>
#include <array>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr uint16_t writeProperty = 0x9110, setRemoteMode = 0x9114, setEventMode = 0x9115, getEvents = 0x9116,
                   confirmTransfer = 0x9117, announceCapacity = 0x911A, pressShutter = 0x9128, releaseShutter = 0x9129,
                   getLiveFrame = 0x9153;
constexpr uint16_t destination = 0xD11C, liveOutput = 0xD1B0;
constexpr int64_t toCard = 2, toComputer = 4;
constexpr uint32_t half = 1, full = 2;
constexpr uint32_t firstWordOfOthers = 6;
constexpr uint16_t invalidParameter = 0x201D;

enum Record : uint32_t {
    ObjectAdded = 0x4002,
    FileAdded = 0xC181,
    FileAddedLarge = 0xC1A7,
    TransferRequested = 0xC186,
    TransferRequestedLarge = 0xC1A9,
    PropertyChanged = 0xC189,
    PropertyOptionsChanged = 0xC18A,
    FocusReport = 0xC1A5,
};

} // namespace

CanonModelProfile CanonModelProfile::of(const std::string &model) {
    static const QRegularExpression compact("EOS M\\d|PowerShot", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression rSeries("EOS R", QRegularExpression::CaseInsensitiveOption);
    const QString name = QString::fromStdString(model);
    const bool isCompact = name.contains(compact);
    // At most one of the two is set: "EOS M50" gives {true, false}, "EOS R5" gives {false, true}.
    return {isCompact, !isCompact && name.contains(rSeries)};
}

// The records are views into data, which must outlive them.
std::vector<CanonRecord> CanonRecord::split(PtpView data) {
    std::vector<CanonRecord> records;
    while (data.size() >= 8) {
        const size_t size = ptpRead32(data, 0);
        // A size counts its own 8 bytes of head. With 0 the loop would never advance, and a size
        // beyond the rest would reach past the data. A first record of 16 bytes in 24 leaves 8 for
        // the next.
        if (size < 8 || size > data.size()) break;
        records.push_back({ptpRead32(data, 4), data.first(size)});
        data = data.subspan(size);
    }
    return records;
}

std::optional<CanonPtpSession::Notice> CanonPtpSession::Notice::in(const CanonRecord &record) {
    const uint32_t handle = record.word(8);
    if (!handle) return {};
    if (record.type == ObjectAdded) return Notice{handle};
    const bool isTransfer = record.type == TransferRequested || record.type == TransferRequestedLarge;
    const bool isFile = record.type == FileAdded || record.type == FileAddedLarge;
    if (!isTransfer && !isFile) return {};
    // Both kinds have the handle at 8, but a transfer tells its format at 12 and its size at 20, a
    // file at 16 and 28. A record too short for them gives 0 through word.
    const size_t format = isTransfer ? 12 : 16, size = isTransfer ? 20 : 28;
    const Notice notice{handle, record.word(size), uint16_t(record.word(format)), isTransfer};
    if (notice.format == PtpObjectInfo::folder || !notice.size) return {};
    return notice;
}

void CanonPtpSession::takeControl() {
    require(transact({.code = setRemoteMode, .parameters = {profile_.remoteMode()}}), "遥控模式");
    require(transact({.code = setEventMode, .parameters = {profile_.eventMode()}}), "事件模式");
    // The first readings fill reported_, and the live output serves as the sign that the settings
    // have come. After ten readings, with 50 ms between them, it goes on without that sign.
    for (int attempt = 0; attempt < 10 && !reported_.contains(liveOutput); ++attempt) {
        if (attempt) pause(50ms);
        readEvents();
    }
}

void CanonPtpSession::giveControlBack() {
    // The destination is changed while the camera is still in remote mode; then the modes are left
    // in the reverse order of takeControl.
    setProperty(destination, toCard);
    transactOnce({.code = setEventMode, .parameters = {0}});
    transactOnce({.code = setRemoteMode, .parameters = {0}});
}

void CanonPtpSession::readEvents() {
    const auto answer = transact({.code = getEvents});
    if (answer.code != PtpCode::Ok) return;
    for (const CanonRecord &record : CanonRecord::split(answer.data))
        keep(record);
}

void CanonPtpSession::keep(const CanonRecord &record) {
    const auto code = uint16_t(record.word(8));
    if (record.type == PropertyChanged) {
        reported_[code].current = record.word(12);
    } else if (record.type == PropertyOptionsChanged) {
        auto &values = reported_[code].values;
        values.clear();
        // A record has at least 8 bytes after split, so this can't wrap around. It caps the told
        // count, lest a wrong one grow the list without bound.
        const size_t told = (record.bytes.size() - 8) / 4;
        for (size_t i = 0; i < std::min<size_t>(record.word(16), told); ++i)
            values.push_back(record.word(20 + 4 * i));
    } else if (record.type == FocusReport) {
        constexpr uint32_t buttons = 1, status = 0x100; // the groups between these differ from body to body
        const uint32_t groups = record.word(12);
        const size_t place = groups & buttons ? 22 : 20;
        // The status is read only if none of the groups between is there, as they would shift it.
        // Groups 0x100 put it at byte 20 and 0x101 at 22, while 0x104 leaves focus_ as it was.
        if ((groups & (status | 0xFE)) == status && record.bytes.size() > place) focus_ = record.bytes[place];
    } else if (const auto notice = Notice::in(record)) {
        notices_.push_back(*notice);
    }
}

PtpPropDesc CanonPtpSession::property(uint16_t code) {
    readEvents();
    const auto found = reported_.find(code);
    if (found == reported_.end()) throw problemOf(PtpCode::OperationNotSupported, "读取参数");
    // A copy, so that type and writability are set only in what is returned. A property counts as
    // writable once the camera has told options for it.
    PtpPropDesc told = found->second;
    told.dataType = PtpType::Uint32;
    told.isWritable = !told.values.empty();
    return told;
}

void CanonPtpSession::setProperty(uint16_t code, int64_t value) {
    const auto answer = write(code, value);
    // Only a refusal of the whole command falls back to the standard way; any other failure is
    // reported.
    if (answer.code == PtpCode::OperationNotSupported) return PtpSession::setProperty(code, value);
    require(answer, QString("设置参数 0x%1").arg(code, 4, 16, QChar('0')));
}

PtpAnswer CanonPtpSession::write(uint16_t code, int64_t value, int busyRetries) {
    const auto writeWith = [&](uint32_t firstWord) {
        PtpBytes block;
        for (const uint32_t word : {firstWord, uint32_t(code), uint32_t(value)})
            ptpAppend32(block, word);
        return transact({.code = writeProperty, .data = block, .limit = 4s}, busyRetries);
    };
    // The word that worked last goes first. If the camera calls a parameter invalid, 6 is tried in
    // place of 12, and it is remembered only after a success. From then on each write needs one
    // attempt.
    auto answer = writeWith(firstWord_);
    if (answer.code != invalidParameter || firstWord_ == firstWordOfOthers) return answer;
    auto other = writeWith(firstWordOfOthers);
    if (other.code != PtpCode::Ok) return answer; // it was the value that it refused
    firstWord_ = firstWordOfOthers;
    return other;
}

void CanonPtpSession::startLiveView() {
    if (isLive_) return;
    setProperty(liveOutput, profile_.liveOutput());
    isLive_ = true;
}

void CanonPtpSession::stopLiveView() {
    // The flag falls before the write, so liveFrame asks for nothing more even if the write
    // throws.
    if (!std::exchange(isLive_, false)) return;
    setProperty(liveOutput, 0);
}

std::optional<PtpBytes> CanonPtpSession::liveFrame() {
    if (!isLive_) return {};
    auto answer = transactOnce({.code = getLiveFrame, .parameters = {0x200000}, .limit = 2s});
    if (answer.code != PtpCode::Ok) return {};
    // The picture is looked for in the records of picture types first, and in the whole answer if
    // none of them has one.
    for (const CanonRecord &record : CanonRecord::split(answer.data)) {
        const bool isPicture = record.type == 1 || record.type == 9 || record.type == 11;
        const PtpView jpeg = isPicture ? jpegIn(record.bytes) : PtpView();
        if (!jpeg.empty()) return PtpBytes(jpeg.begin(), jpeg.end());
    }
    return frameIn(std::move(answer));
}

void CanonPtpSession::release(uint32_t button) { transactOnce({.code = releaseShutter, .parameters = {button}}); }

bool CanonPtpSession::halfPress() {
    // Forgets the previous result, or the loop below would end at once with it.
    focus_.reset();
    require(transact({.code = pressShutter, .parameters = {half, 0}, .limit = 10s}, 7), "开始自动对焦");
    const auto deadline = Clock::now() + 2s;
    while (!focus_ && Clock::now() < deadline) {
        pause(30ms);
        readEvents();
    }
    constexpr uint8_t notFound = 2;
    // No report within 2 s leaves focus_ empty, which is unequal to 2 and so counts as found. The
    // button is still half pressed on return; the caller releases it.
    return focus_ != notFound;
}

bool CanonPtpSession::autoFocus() {
    const bool isFound = halfPress();
    release(half);
    return isFound;
}

void CanonPtpSession::directPhotosToComputer() {
    require(write(destination, toComputer, whileItWorks), "照片传输到电脑");
    require(transact({.code = announceCapacity, .parameters = {0x0FFFFFFF, 0x1000, 1}, .limit = 4s}), "通告存储容量");
}

void CanonPtpSession::settle(const Keep &keep) {
    readEvents();
    while (!notices_.empty()) {
        const Notice notice = notices_.front();
        // A waiting transfer that was never handed out is fetched for keep. Other notices are only
        // finished, without a download.
        const bool isNobodys = notice.isTransfer && notice.mayBeJpeg() && !given_.contains(notice.handle);
        try {
            // An empty optional means busy and throws, with the notice still queued for the next
            // time. A notice that needs no download gets an empty but present value and passes.
            const auto photo = isNobodys ? download(notice) : PtpBytes();
            if (!photo) throw problemOf(PtpCode::DeviceBusy, "下载照片");
            if (isNobodys) keep(*photo);
        } catch (const Problem &problem) {
            if (problem.code() != PtpProblem::incomplete) throw; // else it must not hold up the guests
        }
        finishNotice();
    }
}

// What somebody takes at the camera until the next shot stays on its card.
void CanonPtpSession::endShot() { write(destination, toCard); }

void CanonPtpSession::fire() {
    // The destination must be set before the shutter is pressed, as it decides where the photo
    // goes.
    directPhotosToComputer();
    if (!halfPress()) {
        release(half);
        throw problemOf(noFocusCode, "对焦");
    }
    const auto pressed = transact({.code = pressShutter, .parameters = {full, 0}, .limit = 10s});
    // Both stages are released before the answer is checked, so a refused press doesn't leave the
    // button down.
    release(full);
    release(half);
    require(pressed, "释放快门");
}

// The camera waits until it hears that a photo has arrived.
void CanonPtpSession::finishNotice() {
    const Notice notice = notices_.front();
    notices_.pop_front();
    // Remembered even without a download, so that a second notice of the same handle is only
    // finished.
    given_.insert(notice.handle);
    if (notice.isTransfer) transactOnce({.code = confirmTransfer, .parameters = {notice.handle}});
}

std::optional<PtpBytes> CanonPtpSession::download(const Notice &notice) {
    for (int attempt = 0; attempt < 3; ++attempt) {
        auto object =
            transact({.code = PtpCommand::GetObject, .parameters = {notice.handle}, .limit = 30s}, whileItWorks);
        if (object.code == PtpCode::DeviceBusy) return {};
        // Measured before the data is moved away. An untold size of 0 makes any length whole, and
        // then only frameIn decides.
        const bool isWhole = object.data.size() >= notice.size;
        auto photo = frameIn(std::move(object));
        if (photo && isWhole) return photo;
    }
    throw incomplete();
}

std::optional<PtpBytes> CanonPtpSession::awaitPhoto(Limit limit) {
    const auto begun = Clock::now();
    std::optional<Clock::time_point> rawAt;
    for (;;) {
        readEvents();
        while (!notices_.empty()) {
            const Notice notice = notices_.front();
            std::optional<PtpBytes> photo;
            const bool isNew = !given_.contains(notice.handle);
            if (notice.mayBeJpeg() && isNew) {
                photo = download(notice);
                if (!photo) break; // busy: it is asked again
            }
            finishNotice();
            if (photo) return photo;
            // Only a new file that can't be a JPEG gets here with isNew. It starts the wait for a
            // JPEG beside it anew; after 5 s without one the shot counts as raw only.
            if (isNew) rawAt = Clock::now();
        }
        if (rawAt && Clock::now() > *rawAt + 5s) throw rawOnly();
        const auto left = limit - (Clock::now() - begun);
        if (left <= 0ms) return {};
        // Pauses for what is left of the limit, within 1 to 50 ms: 2 s left gives 50 ms, 20 ms
        // left gives 20.
        pause(std::clamp<Limit>(std::chrono::ceil<Limit>(left), 1ms, 50ms));
    }
}
