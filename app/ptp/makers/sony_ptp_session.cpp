/*
 * Controls a Sony after a handshake in steps, reading its state from one block that describes all
 * properties at once. fire works the two button stages, and awaitPhoto asks the block whether a
 * photo waits, then fetches it. A file that isn't a JPEG is held back in held_ until the JPEG of
 * the same shot comes, which replaces it, or until it is kept as a file. If shootsByStandard_ is
 * set, shooting and collecting go to the base class.
 */
#include "ptp/makers/sony_ptp_session.h"

#include <algorithm>
#include <array>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr uint16_t connectStep = 0x9201, getAbilities = 0x9202, writeProperty = 0x9205, pressButton = 0x9207,
                   getProperties = 0x9209;
constexpr uint16_t halfPress = 0xD2C1, fullPress = 0xD2C2;
constexpr uint16_t focusState = 0xD213, photosWaiting = 0xD215;
constexpr uint64_t focused = 2, notFocused = 3, photoIsThere = 0x8000;
constexpr uint32_t photoObject = 0xFFFFC001, liveObject = 0xFFFFC002;

// These need a while after their handshake, or they refuse the first commands.
bool settlesSlowly(const std::string &model) {
    constexpr std::array names{"ILCE-7RM4", "ZV-1",      "DSC-RX0M2", "DSC-RX100M7", "ILCE-7C", "ILCE-7M4",
                               "ILCE-7RM5", "ILCE-7SM3", "ILCE-9M3",  "ILCE-6600",   "ZV-E10",  "ILME-FX3"};
    return std::ranges::any_of(names, [&](const char *name) {
        return QString::fromStdString(model).contains(QLatin1String(name), Qt::CaseInsensitive);
    });
}

void skipValue(PtpDataReader &reader, uint16_t type) {
    constexpr uint16_t text = 0xFFFF, array = 0x4000;
    // Text must be tested first, since 0xFFFF contains the array bit too.
    if (type == text)
        reader.readText();
    else if (type & array)
        reader.readBytes(reader.read32() * PtpType::size(type & 0xFF));
    else
        reader.readNumber(PtpType::size(type));
}

std::vector<uint64_t> readChoices(PtpDataReader &reader, size_t size) {
    std::vector<uint64_t> values;
    for (uint16_t count = reader.read16(); count > 0; --count)
        values.push_back(reader.readNumber(size));
    return values;
}

// The fields are read strictly in their order, and even unused ones must be skipped exactly, or
// the next property would begin at the wrong byte.
PtpPropDesc readProperty(PtpDataReader &reader) {
    constexpr uint8_t range = 1, choices = 2;
    PtpPropDesc property{.dataType = reader.read16()};
    const bool isSettable = reader.read8() == 1, isEnabled = reader.read8() == 1;
    property.isWritable = isSettable && isEnabled;
    const bool isNumber = property.dataType >= 1 && property.dataType <= 8;
    skipValue(reader, property.dataType); // the factory's
    if (isNumber)
        property.current = reader.readNumber(PtpType::size(property.dataType));
    else
        skipValue(reader, property.dataType);
    const uint8_t form = reader.read8();
    const size_t size = PtpType::size(property.dataType);
    // Lowest, highest and step are passed over, so a range leaves values empty.
    if (form == range) reader.readBytes(3 * size);
    if (form != choices) return property;
    property.values = readChoices(reader, size);
    // Newer bodies tell a second list, of what can be set now. What follows else is a property's code, and those are
    // larger than any list.
    constexpr uint16_t smallestCode = 0x1000;
    // A copy of the reader peeks, so the word isn't used up. 0x0003 begins a second list of three,
    // while 0xD215 is left for the next property.
    if (reader.left() >= 2 && PtpDataReader(reader).read16() < smallestCode)
        property.values = readChoices(reader, size);
    return property;
}

bool areOfOneShot(const PtpObjectInfo &one, const PtpObjectInfo &other) {
    // Compares up to the first dot: DSC00012.ARW and DSC00012.JPG are of one shot. An empty first
    // name matches nothing.
    const auto nameOf = [](const PtpObjectInfo &file) { return file.fileName.substr(0, file.fileName.find('.')); };
    return !one.fileName.empty() && nameOf(one) == nameOf(other);
}

} // namespace

SonyPtpSession::Properties SonyPtpSession::parse(PtpView bytes) {
    Properties properties;
    PtpDataReader reader(bytes);
    try {
        reader.readBytes(8); // their number
        while (reader.left() > 0) {
            const uint16_t code = reader.read16();
            // The right side is evaluated first, so a property cut off in the middle throws before
            // it is entered, and those read before it stay.
            properties[code] = readProperty(reader);
        }
    } catch (const PtpDataReader::TooShort &) {
    }
    return properties;
}

void SonyPtpSession::takeControl() {
    const auto step = [this](uint32_t number) {
        require(transact({.code = connectStep, .parameters = {number, 0, 0}}),
                QString("Sony SDIO connect(%1) failed").arg(number));
    };
    step(1);
    step(2);
    // The third step must wait until the abilities come filled. They are asked for up to 20 times,
    // 50 ms apart; then the last code is thrown.
    for (int attempt = 1;; ++attempt) {
        const auto abilities = transact({.code = getAbilities, .parameters = {300, 1}, .limit = 2s});
        if (abilities.code == PtpCode::Ok && !abilities.data.empty()) break;
        if (attempt == 20) throw problemOf(abilities.code, "Sony SDIO ext-info failed/empty");
        pause(50ms);
    }
    step(3);
    if (settlesSlowly(info().model)) pause(3s);
}

SonyPtpSession::Properties SonyPtpSession::properties() {
    const auto answer = transact({.code = getProperties}, whileItWorks);
    require(answer, "读取参数");
    return parse(answer.data);
}

// Each call reads the whole block from the camera anew.
uint64_t SonyPtpSession::current(uint16_t code) { return properties()[code].current; }

SonyPtpSession::Object SonyPtpSession::fetch(uint32_t handle, Limit limit, int busyRetries) {
    // In this order: some bodies crash without the question before.
    const auto about = transact({.code = PtpCommand::GetObjectInfo, .parameters = {handle}, .limit = 1s}, busyRetries);
    // The failed answer takes the place of the content, so callers need to look only at
    // content.code.
    if (about.code != PtpCode::Ok) return {{}, about};
    return {PtpObjectInfo::parse(about.data),
            transact({.code = PtpCommand::GetObject, .parameters = {handle}, .limit = limit}, busyRetries)};
}

std::optional<PtpBytes> SonyPtpSession::wholePhoto(Object object) {
    // Compared before frameIn takes the data away. A short object gives nothing and leaves
    // latestPhoto_ and held_ as they were.
    const bool isWhole = object.content.data.size() >= object.about.size;
    auto photo = frameIn(std::move(object.content));
    if (!isWhole || !photo) return {};
    latestPhoto_ = object.about;
    // The raw came before its JPEG and is dropped. If it comes after, hold refuses it by
    // latestPhoto_.
    if (held_ && areOfOneShot(held_->about, latestPhoto_)) held_.reset();
    return photo;
}

void SonyPtpSession::hold(Object file) {
    // There is room for one file only, so an earlier one is kept before it would be overwritten.
    keepHeldFile();
    if (file.content.code != PtpCode::Ok || areOfOneShot(file.about, latestPhoto_)) return;
    held_ = std::move(file);
    heldSince_ = Clock::now();
}

void SonyPtpSession::keepHeldFile() {
    // Emptied in the same step, so that no file is kept twice.
    if (const auto file = std::exchange(held_, {})) keepFile(file->about.fileName, file->content.data);
}

bool SonyPtpSession::isPhotoWaiting() {
    const auto answer = transactOnce({.code = getProperties});
    // Busy means only that it can't tell yet; the caller asks again.
    if (answer.code == PtpCode::DeviceBusy) return false;
    require(answer, "读取参数");
    // 0x8001 says that a photo is there, 0x0001 that none is yet.
    return parse(answer.data)[photosWaiting].current >= photoIsThere;
}

std::optional<PtpBytes> SonyPtpSession::liveFrame() {
    if (!isLive_) return {};
    return frameIn(fetch(liveObject, 2s).content);
}

void SonyPtpSession::press(uint16_t button, bool down) {
    const PtpBytes state = PtpType::encode(PtpType::Uint16, down ? 2 : 1);
    require(transact({.code = pressButton, .parameters = {button}, .data = state}, whileItWorks), "按动快门");
}

uint64_t SonyPtpSession::awaitFocus() {
    const auto deadline = Clock::now() + 2s;
    for (;;) {
        const uint64_t state = current(focusState);
        // After 2 s the last state is returned, whatever it is. fire takes only notFocused for a
        // failure.
        if (state == focused || state == notFocused || Clock::now() > deadline) return state;
        pause(30ms);
    }
}

void SonyPtpSession::settle(const Keep &keep) {
    if (shootsByStandard_) return PtpSession::settle(keep);
    // Empties the queue of old events, or they would cut short the waits of the next shot.
    while (nextEvent(0ms)) {
    }
    constexpr int mostRefusals = 20;
    for (int refusals = 0; refusals < mostRefusals && current(photosWaiting) >= photoIsThere;) {
        Object object = fetch(photoObject, 30s, whileItWorks);
        if (object.content.code == PtpCode::DeviceBusy) throw problemOf(PtpCode::DeviceBusy, "下载照片");
        // Only failed fetches count, so any number of waiting photos can be taken in, while a
        // camera that keeps refusing is given up after 20.
        refusals += object.content.code != PtpCode::Ok;
        if (!object.about.isJpeg())
            hold(std::move(object));
        else if (const auto photo = wholePhoto(std::move(object)))
            keep(*photo);
    }
    // What is still held has had no JPEG here, and would otherwise be lost to the next shot.
    keepHeldFile();
}

void SonyPtpSession::collect(const Keep &keep) {
    // With neither a held file nor a waiting photo the camera is left alone.
    if (!shootsByStandard_ && (held_ || isPhotoWaiting())) settle(keep);
}

void SonyPtpSession::fire() {
    if (shootsByStandard_) return PtpSession::fire();
    // Half goes down before full, and full comes up before half, as with a finger on the button.
    press(halfPress, true);
    isUnfocused_ = awaitFocus() == notFocused; // whether it shoots all the same is a setting of the camera
    press(fullPress, true);
    pause(100ms);
    press(fullPress, false);
    press(halfPress, false);
}

std::optional<PtpBytes> SonyPtpSession::awaitPhoto(Limit limit) {
    if (shootsByStandard_) return PtpSession::awaitPhoto(limit);
    const auto begun = Clock::now();
    for (;;) {
        while (isPhotoWaiting()) {
            Object object = fetch(photoObject, 30s);
            if (object.content.code != PtpCode::Ok) break; // busy: it is asked again
            if (!object.about.isJpeg()) {
                // The raw isn't the answer yet: the loop goes on, as its JPEG may follow.
                hold(std::move(object));
                continue;
            }
            auto photo = wholePhoto(std::move(object));
            if (!photo) throw incomplete();
            return photo;
        }
        const auto waited = Clock::now() - begun;
        // An unfocused camera may shoot all the same, so it gets 3 s. A held file proves that it
        // did.
        if (isUnfocused_ && !held_ && waited > 3s) throw problemOf(noFocusCode, "拍摄");
        // The JPEG gets 5 s to follow its raw; then the raw is kept and the caller learns that
        // there is nothing else.
        if (held_ && Clock::now() > heldSince_ + 5s) {
            keepHeldFile();
            throw rawOnly();
        }
        if (waited >= limit) return {};
        // Serves as the pause: an event ends it early, and what it says isn't looked at. With 1.5
        // s left it waits at most 200 ms.
        nextEvent(std::clamp<Limit>(std::chrono::ceil<Limit>(limit - waited), 0ms, 200ms));
    }
}

PtpPropDesc SonyPtpSession::property(uint16_t code) {
    const auto all = properties();
    const auto found = all.find(code);
    if (found == all.end()) throw problemOf(PtpCode::OperationNotSupported, "读取参数");
    return found->second;
}

void SonyPtpSession::setProperty(uint16_t code, int64_t value) {
    PtpOperation writing{.code = writeProperty, .parameters = {code}, .limit = 4s};
    // The camera is asked for the type first, since the value must be encoded in it. A property it
    // doesn't list throws here, before anything is written.
    PtpBytes bytes = PtpType::encode(property(code).dataType, value);
    if (!info().offers(writeProperty)) { // a list: how many words follow, the code, the value
        writing = {.code = pressButton, .limit = 4s};
        bytes.clear();
        for (const int64_t word : {int64_t(2), int64_t(code), value})
            ptpAppend16(bytes, uint16_t(word));
    }
    writing.data = bytes;
    require(transact(writing), QString("设置参数 0x%1").arg(code, 4, 16, QChar('0')));
}
