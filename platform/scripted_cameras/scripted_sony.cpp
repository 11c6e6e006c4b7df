/*
 * Plays a camera that shows its state as one table of properties and its photos under one fixed
 * handle. The host reads the table with getProperties, changes settings through writeProperty or
 * pressButton, and fetches the oldest photo in memory_, which is gone from there afterwards.
 * photosWaiting has to be set whenever memory_ changes, as it is how the host learns what is left.
 * An old camera leaves memory_ alone: its photos go the way of ScriptedCamera.
 */
#include "platform/scripted_cameras/scripted_makers.h"

#include <algorithm>

namespace {

constexpr uint16_t connectStep = 0x9201, getAbilities = 0x9202, writeProperty = 0x9205, pressButton = 0x9207,
                   getProperties = 0x9209;
constexpr uint16_t halfPress = 0xD2C1, fullPress = 0xD2C2, focusState = 0xD213, photosWaiting = 0xD215, iso = 0xD21E;
constexpr uint16_t objectAdded = 0xC201, propertyChanged = 0xC203;
constexpr uint32_t photo = 0xFFFFC001, livePicture = 0xFFFFC002;

} // namespace

ScriptedSony::ScriptedSony(Setup setup)
    : ScriptedCamera({.vendorId = 0x054C,
                      .productId = 0x0D34,
                      .extension = 0x11,
                      .maker = "Sony Corporation",
                      .model = "ILCE-6000",
                      .operations = {0x1001, 0x1002, 0x1003, 0x1004, 0x1007, 0x1008, 0x1009, connectStep, getAbilities,
                                     setup.isOld ? uint16_t(0x100E) : writeProperty, pressButton, getProperties},
                      .events = {objectAdded, propertyChanged}},
                     std::move(setup)) {
    properties_ = {{0x5004, {PtpType::Uint8, 3, {2, 3}}},
                   {0x500A, {PtpType::Uint16, 2, {1, 2}}},
                   {focusState, {PtpType::Uint8, 1}},
                   {photosWaiting, {PtpType::Uint16, 0}},
                   {iso, {PtpType::Uint32, 200, {100, 200, 400, 800}}}};
}

// Both bring their value in a data container, so ScriptedWire waits for it before obey() runs.
bool ScriptedSony::takesData(uint16_t operation) const {
    return operation == writeProperty || operation == pressButton;
}

// The count takes eight bytes, the upper four zero. An entry's size depends on its type and
// choices: focusState, one byte without choices, takes 9 bytes, and iso, four bytes with four
// choices, takes 33.
PtpBytes ScriptedSony::allProperties() const {
    PtpBytes bytes;
    ptpAppend32(bytes, uint32_t(properties_.size()));
    ptpAppend32(bytes, 0);
    const auto append = [&](const Property &property, int64_t value) {
        const PtpBytes encoded = PtpType::encode(property.type, value);
        bytes.insert(bytes.end(), encoded.begin(), encoded.end());
    };
    for (const auto &[code, property] : properties_) {
        const bool hasChoices = !property.choices.empty();
        ptpAppend16(bytes, code);
        ptpAppend16(bytes, property.type);
        bytes.push_back(hasChoices);
        bytes.push_back(hasChoices ? 1 : 2);
        // An entry has two places for a value, and the current one fills both.
        append(property, property.current);
        append(property, property.current);
        // 2 announces a count and a list of choices; 0 ends the entry, so nothing may follow it.
        bytes.push_back(hasChoices ? 2 : 0);
        if (!hasChoices) continue;
        ptpAppend16(bytes, uint16_t(property.choices.size()));
        for (const int64_t choice : property.choices)
            append(property, choice);
    }
    return bytes;
}

ScriptedCamera::Answer ScriptedSony::obey(const Request &request) {
    const uint32_t first = request.parameter(0);
    switch (request.operation) {
    case connectStep:
        // Any other step switches live view off again.
        isLive_ = first == 3; // it shows itself from then on
        return {PtpCode::Ok, PtpBytes(8)};
    case getAbilities: {
        PtpBytes bytes;
        // Two lists follow this number, each led by its count: the properties, then the two
        // buttons.
        ptpAppend16(bytes, 300);
        ptpAppend32(bytes, uint32_t(properties_.size()));
        for (const auto &[code, property] : properties_)
            ptpAppend16(bytes, code);
        ptpAppend32(bytes, 2);
        ptpAppend16(bytes, halfPress);
        ptpAppend16(bytes, fullPress);
        return {PtpCode::Ok, bytes};
    }
    case getProperties:
        return {PtpCode::Ok, allProperties()};
    case writeProperty:
        return set(uint16_t(first), request.data);
    case pressButton:
        return press(uint16_t(first), request.data);
    case 0x1008:
        if (first == livePicture) {
            const QByteArray frame = liveFrame();
            if (frame.isEmpty()) return {0x200F};
            // Kept for the 0x1009 that follows, so the host gets the very picture described here.
            // The 136 bytes in front belong to it: a frame of 5000 bytes is described as 5136.
            frame_ = QByteArray(136, 0) + frame;
            return {PtpCode::Ok, describe(File{frame_})};
        }
        if (isOld()) break;
        // The fixed handle means whichever photo is first. Describing it leaves it in place; only
        // 0x1009 takes it out.
        if (first != photo || memory_.empty()) return {invalidObject};
        return {PtpCode::Ok, describe(memory_.front())};
    case 0x1009: {
        if (first == livePicture) return give(frame_);
        if (isOld()) break;
        if (first != photo || memory_.empty()) return {invalidObject};
        // Taken out before pop_front() destroys the element.
        const File given = std::move(memory_.front());
        memory_.pop_front();
        // The top bit is set as long as photos wait: with two left it is 0x8002, with none plain 0
        // and not 0x8000.
        properties_[photosWaiting].current = memory_.empty() ? 0 : int64_t(0x8000 + memory_.size());
        return give(given.bytes);
    }
    default:
        break;
    }
    return ScriptedCamera::obey(request);
}

ScriptedCamera::Answer ScriptedSony::press(uint16_t button, PtpView state) {
    if (isOld()) { // no button, but a list with a setting and its value
        if (state.size() != 6) return {invalidParameter};
        // The setting is in bytes 2 and 3, its value in 4 and 5; the first two are not read.
        properties_[ptpRead16(state, 2)].current = ptpRead16(state, 4);
        return {};
    }
    // The size of the data tells a step from a press: one byte turns a setting, two bytes move a
    // button.
    if (const auto property = properties_.find(button); property != properties_.end() && state.size() == 1) {
        auto &[type, current, choices] = property->second; // as its wheel does: one step up or down
        const auto now = std::ranges::find(choices, current);
        const bool isUp = state[0] == 1;
        // From ISO 200, a 1 leads to 400 and any other byte to 100. At either end of the list the
        // value stays, and the answer is still Ok.
        if (isUp ? now + 1 < choices.end() : now > choices.begin()) current = isUp ? now[1] : now[-1];
        return {};
    }
    if (state.size() != 2) return {invalidParameter};
    const bool isDown = state[0] == 2;
    if (button == halfPress) {
        // Set at once, on press and release alike, so the host cannot take the result of an
        // earlier focus for this one. Only a press then leads to 2 for success or 3 for a fault.
        properties_[focusState].current = 1;
        const auto fault = isDown ? nextFault(FakeEosFault::Focus) : std::nullopt;
        if (isDown) later(200, [this, fault] { properties_[focusState].current = fault ? 3 : 2; });
    } else if (button == fullPress && isDown) {
        shoot();
    }
    return {};
}

void ScriptedSony::shoot() {
    if (isOld()) return ScriptedCamera::shoot();
    // The exposure is made at once; only its arrival in memory_ waits.
    later(400, [this, files = expose()] {
        memory_.insert(memory_.end(), files.begin(), files.end());
        if (memory_.empty()) return;
        // Set before the event goes out, so a host that reads the table on hearing it finds the
        // new count. Two files at once raise the count by two but give one event.
        properties_[photosWaiting].current = int64_t(0x8000 + memory_.size());
        tell({objectAdded, {photo}});
    });
}
