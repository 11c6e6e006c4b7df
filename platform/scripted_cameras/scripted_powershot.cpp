/*
 * Plays a camera that keeps its news until asked: queue() appends changes, new files and focus
 * results to records_, and getEvents hands them over. obey() sorts the requests, with
 * setProperty() and press() for the longer ones, and leaves the rest to ScriptedCamera. Settings
 * can be written only once remoteMode is on. Where a photo goes depends on destination: it counts
 * as on the card, or is offered to the computer and awaits confirmTransfer.
 */
#include "platform/scripted_cameras/scripted_makers.h"

#include <algorithm>

namespace {

constexpr uint16_t getStorages = 0x9101, getStorageInfo = 0x9102, lockButtons = 0x911B, unlockButtons = 0x911C;
constexpr uint16_t writeProperty = 0x9110, remoteMode = 0x9114, eventMode = 0x9115, getEvents = 0x9116,
                   confirmTransfer = 0x9117, announceCapacity = 0x911A, pressShutter = 0x9128, releaseShutter = 0x9129,
                   viewFinder = 0x9153;
constexpr uint16_t iso = 0xD103, freeShots = 0xD11B, destination = 0xD11C, liveOutput = 0xD1B0;
constexpr uint32_t propertyChanged = 0xC189, propertyOptionsChanged = 0xC18A, fileAdded = 0xC181,
                   transferRequested = 0xC1A9, focusReport = 0xC1A5;
constexpr uint16_t notReady = 0xA102;
constexpr int64_t computer = 4, shownOnComputer = 8, shownOnOlderPrograms = 2;

} // namespace

ScriptedPowerShot::ScriptedPowerShot(Setup setup)
    : ScriptedCamera(
          {.vendorId = 0x04A9,
           .productId = 0x32EB,
           .extension = 0xB,
           .maker = "Canon Inc.",
           .model = "Canon PowerShot SX740 HS",
           .operations = {0x1001,          0x1002,           0x1003,        0x1004,         0x1007,     0x1008,
                          0x1009,          0x101B,           writeProperty, remoteMode,     eventMode,  getEvents,
                          confirmTransfer, announceCapacity, pressShutter,  releaseShutter, viewFinder, getStorages,
                          getStorageInfo,  lockButtons,      unlockButtons},
           .events = {0xC181, 0xC189, 0xC18A}},
          std::move(setup)) {
    properties_ = {{iso, {PtpType::Uint32, 0x50, {0x48, 0x50, 0x58, 0x60}}},
                   {freeShots, {PtpType::Uint32, 0}},
                   {destination, {PtpType::Uint32, 2, {2, 4}}},
                   {liveOutput, {PtpType::Uint32, 0, {0, 1, 2, shownOnComputer}}}};
}

// For this operation ScriptedWire holds the command back until its data container has come.
bool ScriptedPowerShot::takesData(uint16_t operation) const { return operation == writeProperty; }

ScriptedCamera::Answer ScriptedPowerShot::obey(const Request &request) {
    const uint32_t first = request.parameter(0);
    switch (request.operation) {
    case writeProperty:
        return setProperty(request.data);
    case remoteMode:
        isRemote_ = first != 0;
        return {};
    case eventMode:
        // Switching on reports each property once, so the host has a full picture before the first
        // change.
        if (first)
            for (const auto &[code, property] : properties_)
                report(code);
        return {};
    case getEvents:
        // Closes the list with a bare record of length 8 and type 0. Without news the host still
        // gets these 8 bytes.
        queue(0, {});
        return {PtpCode::Ok, std::exchange(records_, {})};
    case confirmTransfer:
        // Erasing tells whether the handle was still open: confirming it twice, or one that was
        // never offered, gives invalidObject.
        return {unconfirmed_.erase(first) ? PtpCode::Ok : invalidObject};
    case announceCapacity:
        properties_[freeShots].current = 1000;
        report(freeShots);
        return {};
    case pressShutter:
        return press(first);
    case getStorages:
        return ScriptedCamera::obey({.operation = 0x1004});
    case getStorageInfo:
        return {PtpCode::Ok, PtpBytes(32)}; // a card without a name
    case lockButtons:
    case unlockButtons:
    case releaseShutter:
        return {};
    case viewFinder: {
        const QByteArray frame = liveFrame();
        if (frame.isEmpty()) return {notReady};
        PtpBytes record;
        // The length counts its own 8 leading bytes: a frame of 1000 bytes makes a record of 1008.
        ptpAppend32(record, uint32_t(8 + frame.size()));
        ptpAppend32(record, 1);
        record.insert(record.end(), frame.begin(), frame.end());
        return {PtpCode::Ok, std::move(record)};
    }
    default:
        return ScriptedCamera::obey(request);
    }
}

ScriptedCamera::Answer ScriptedPowerShot::setProperty(PtpView block) {
    // Three words of four bytes: length, code, value. ISO 0x58 comes as 12, 0xD103, 0x58; an old
    // camera wants 6 as the length, though the block still has 12 bytes.
    if (!isRemote_ || block.size() != 12 || ptpRead32(block, 0) != (isOld() ? 6 : 12)) return {invalidParameter};
    const auto code = uint16_t(ptpRead32(block, 4));
    const Answer answer = set(code, block.subspan(8));
    if (answer.code != PtpCode::Ok) return answer;
    // Bits, not a plain yes or no: 2 and 8 start live view, while 0 and 1 leave it off.
    isLive_ = properties_[liveOutput].current & (shownOnComputer | shownOnOlderPrograms);
    report(code);
    return {};
}

// The parameter is a set of bits: 1 focuses, 2 shoots, 3 does both. The focus result is queued
// later and does not hold back the shot.
ScriptedCamera::Answer ScriptedPowerShot::press(uint32_t buttons) {
    constexpr uint32_t half = 1, full = 2;
    if (buttons & half) {
        const auto fault = nextFault(FakeEosFault::Focus);
        const bool isWhole = buttons & full;
        later(200, [this, fault, isWhole] {
            const char button = isWhole ? 4 : 1; // as it has arrived there
            // The seventh byte of the tail has the result: 1 in focus, 2 not.
            queue(focusReport, {18, 0x101}, {button, 0, 0, 0, 0, 0, char(fault ? 2 : 1), 0, 0, 0});
        });
    }
    if (buttons & full) shoot();
    return {};
}

void ScriptedPowerShot::shoot() {
    // Read at the press, like the exposure, so a change of destination during the delay does not
    // touch this photo.
    const bool isForComputer = properties_[destination].current == computer;
    later(400, [this, files = expose(), isForComputer] {
        // A copy, since the captured files are const here and isOnCard still has to be set.
        for (File file : files) {
            file.isOnCard = !isForComputer;
            const uint32_t handle = keep(file);
            const auto size = uint32_t(file.bytes.size());
            if (!isForComputer) {
                // The two kinds of record order their words differently: here the format is third
                // and the size sixth, below they are second and fourth. Both end with the name and
                // a zero byte.
                queue(fileAdded, {handle, 0, file.format, 0, 0, size, 0, 0}, file.name + '\0');
                continue;
            }
            unconfirmed_.insert(handle);
            queue(transferRequested, {handle, file.format, 0, size, 0}, file.name + '\0');
        }
    });
}

// A property with choices gives two records. For iso with its four choices these are 16 bytes
// (code and value) and 36 (code, 3, count and four values); freeShots has none and gives just the
// first.
void ScriptedPowerShot::report(uint16_t code) {
    const Property &property = properties_[code];
    queue(propertyChanged, {code, uint32_t(property.current)});
    if (property.choices.empty()) return;
    std::vector<uint32_t> words{code, 3, uint32_t(property.choices.size())};
    std::ranges::transform(property.choices, std::back_inserter(words), [](int64_t value) { return uint32_t(value); });
    queue(propertyOptionsChanged, words);
}

void ScriptedPowerShot::queue(uint32_t type, const std::vector<uint32_t> &words, const std::string &tail) {
    // The length includes itself and the type, hence the 8: two words and a tail of 10 bytes make
    // 26.
    ptpAppend32(records_, uint32_t(8 + 4 * words.size() + tail.size()));
    ptpAppend32(records_, type);
    for (const uint32_t word : words)
        ptpAppend32(records_, word);
    records_.insert(records_.end(), tail.begin(), tail.end());
}

// The next session has to ask for remote mode again, and must not be given news from this one.
void ScriptedPowerShot::endSession() {
    isRemote_ = false;
    records_.clear();
}
