/*
 * Plays the body of an EOS camera behind its USB commands. handle() takes one PTP operation and
 * answers from the properties and photos held here; whatever the camera has to tell by itself is
 * queued as a record with a due time, and goes out when the host next asks for events. A photo is
 * made by a press, announced in an event, read in pieces, and gone once the host confirms it.
 * Settings, light and white balance meet in gain(), which colours both photos and live frames.
 */
#include "platform/fake_eos_camera/fake_eos_body.h"

#include <QtEndian>
#include <algorithm>
#include <cmath>

namespace {

constexpr quint16 ok = 0x2001;
constexpr quint16 notSupported = 0x2005;
constexpr quint16 invalidObject = 0x2009;
constexpr quint16 invalidParameter = 0x201D;
constexpr quint16 notReady = 0xA102;

constexpr quint16 liveOutput = 0xD1B0, liveMode = 0xD1B1, destination = 0xD11C, freeShots = 0xD11B;
constexpr quint32 computer = 4; // in the set of destinations; the others are cards
constexpr quint16 aperture = 0xD101, shutterSpeed = 0xD102, iso = 0xD103, modeDial = 0xD105, whiteBalance = 0xD109,
                  colourTemperature = 0xD10A, lensName = 0xD1D9;
constexpr quint32 apertureAtFirst = 0x28, speedAtFirst = 0x70, isoAtFirst = 0x50; // f/4, 1/125 s, ISO 200

// Told to the host by deviceInfo(). An operation that gets a case in handle() belongs here too, or
// a host that goes by this list won't use it.
constexpr quint16 operations[] = {0x1001, 0x1002, 0x1003, 0x1009, 0x101B, 0x9110, 0x9114, 0x9115, 0x9116, 0x9117,
                                  0x911A, 0x911B, 0x911C, 0x9128, 0x9129, 0x913D, 0x9153, 0x9154, 0x9160};

template <class Number>
void append(QByteArray &bytes, Number value) {
    value = qToLittleEndian(value);
    bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
}

quint32 wordAt(const QByteArray &bytes, qsizetype offset) {
    // Doesn't look at the length: the caller makes sure that four bytes are there.
    return qFromLittleEndian<quint32>(bytes.constData() + offset);
}

// Size, type, and the body's words.
QByteArray record(quint32 type, const QList<quint32> &words, const QByteArray &tail = {}) {
    QByteArray bytes;
    // The size counts its own four bytes and the type's: two words and no tail make 16.
    append(bytes, quint32(8 + 4 * words.size() + tail.size()));
    append(bytes, type);
    for (const quint32 word : words)
        append(bytes, word);
    return bytes + tail;
}

QByteArray text(const char *value) {
    // A PTP string: the count of its characters with the closing zero, then two bytes for each.
    // "3-1.0.0" has a count of 8 and takes 17 bytes.
    QByteArray bytes(1, char(qstrlen(value) + 1));
    for (const char *c = value; *c; ++c)
        append(bytes, quint16(*c));
    append(bytes, quint16(0));
    return bytes;
}

QByteArray deviceInfo() {
    // Nothing in the block names its fields, so their order and widths are all a host has to go
    // by.
    QByteArray bytes;
    append(bytes, quint16(100));
    append(bytes, quint32(0xB));
    append(bytes, quint16(100));
    bytes += text("Canon Extension");
    append(bytes, quint16(0));
    append(bytes, quint32(std::size(operations)));
    for (const quint16 operation : operations)
        append(bytes, operation);
    // Four lists that stay empty, each just a count of zero.
    for (int list = 0; list < 4; ++list)
        append(bytes, quint32(0));
    return bytes + text("Canon Inc.") + text("Canon EOS R100") + text("3-1.0.0") + text("000000000001");
}

// A body's steps are thirds of a stop; eight codes are a whole one.
QList<quint32> thirds(quint32 first, quint32 last) {
    // From 0x20 this gives 0x20, 0x23, 0x25, 0x28 and so on; 0x20 to 0x50 is six stops, thus 19
    // codes.
    QList<quint32> codes;
    for (quint32 code = first; code <= last; ++code)
        if (code % 8 == 0 || code % 8 == 3 || code % 8 == 5) codes << code;
    return codes;
}

QList<quint32> hundreds(quint32 first, quint32 last) {
    QList<quint32> values;
    for (quint32 value = first; value <= last; value += 100)
        values << value;
    return values;
}

} // namespace

FakeEosBody::FakeEosBody(FakeEosPictures pictures, double pace) : pace_(pace), pictures_(std::move(pictures)) {
    // For each code the current value, then the values a host may choose. Where the choices are
    // empty, no list is reported and any value but 0 is refused.
    properties_ = {
        {aperture, {apertureAtFirst, thirds(0x20, 0x50)}},
        {shutterSpeed, {speedAtFirst, thirds(0x10, 0x98)}},
        {iso, {isoAtFirst, QList<quint32>{0} + thirds(0x48, 0x80)}}, // 0: the camera chooses
        {0xD104, {0, {0xF0, 0xF8, 0, 0x08, 0x10}}},                  // exposure compensation
        {modeDial, {3, {3}}},
        {0xD106, {0, {0, 1}}},       // drive mode
        {0xD107, {3, {1, 3, 4, 5}}}, // metering
        {0xD108, {0, {0, 1, 3}}},    // focus mode
        {whiteBalance, {0, {0, 1, 2, 3, 4, 5, 8, 9}}},
        {colourTemperature, {5200, hundreds(2500, 10000)}},
        {0xD111, {2, {}}}, // battery: full
        {lensName, {}},
        {0xD114, {3, {2, 3}}}, // image quality, three times
        {0xD116, {3, {2, 3}}},
        {0xD163, {3, {2, 3}}},
        {liveOutput, {1, {1, 2, 3}}},
        {liveMode, {0, {0, 1}}},
        {destination, {2, {2, 4, 6}}},
        {freeShots, {0, {}}},
        {0xD1BA, {0, {0, 1, 2}}}, // live focus method
        {0xD199, {18, {}}},       // layout of focus reports
    };
}

void FakeEosBody::powerCycle() {
    remote_ = halfPressed_ = fullyPressed_ = liveFocusing_ = false;
    events_.clear();
    // Photos that the host hasn't confirmed can't be read any more. They stay in photos_ all the
    // same, because its size gives the next handle, and a handle must not come twice.
    for (Photo &photo : photos_)
        photo.lost = !photo.confirmed;
    // Only these four fall back; the exposure settings outlive the power cycle.
    properties_[liveMode].current = 0;
    properties_[liveOutput].current = 1;
    properties_[freeShots].current = 0;
    properties_[destination].current = 2;
}

void FakeEosBody::turnDial(quint16 code, quint32 value) {
    // No look at the choices, unlike setProperty(): a hand on the camera may go where the host
    // can't. The value is set before the reports, since they depend on the mode.
    properties_[code].current = value;
    reportProperty(code);
    if (code != modeDial) return;
    for (const quint16 setting : {aperture, shutterSpeed}) // with other choices now
        reportProperty(setting);
}

void FakeEosBody::undergo(const FakeEosFault &fault) {
    if (fault.action == FakeEosFault::Turn) turnDial(fault.property, quint32(fault.value));
    if (fault.action == FakeEosFault::Light) light_ = fault.light;
}

// The dial stands on P, Tv, Av or M.
bool FakeEosBody::isAutomatic(quint16 code) const {
    const quint32 mode = property(modeDial);
    // At 0 both are the camera's, at 1 the aperture, at 2 the shutter speed, and at 3 neither.
    return (code == aperture && mode <= 1) || (code == shutterSpeed && (mode == 0 || mode == 2));
}

// A camera that chooses anything by itself makes the lamps' light right; it knows nothing of a flash.
FakeEosGain FakeEosBody::gain(bool withFlash) const {
    const auto stopsSince = [this](quint16 code, quint32 atFirst) {
        // Taken as doubles, since the codes are unsigned and a setting below the first one would
        // wrap round.
        return (double(property(code)) - double(atFirst)) / 8;
    };
    const bool choosesIso = property(iso) == 0;
    // A higher aperture code is a smaller opening: 0x30 is one stop above 0x28 and halves the
    // light. ISO 0x58 would make up for it.
    const double opening = -stopsSince(aperture, apertureAtFirst);
    const double sensitivity = choosesIso ? 0 : stopsSince(iso, isoAtFirst);
    const double byLamps = light_.stops + opening - stopsSince(shutterSpeed, speedAtFirst) + sensitivity;
    const bool isAdjusted = choosesIso || isAutomatic(aperture) || isAutomatic(shutterSpeed);
    const double lamps = isAdjusted ? 1 : std::exp2(byLamps);
    // The shutter speed has no part in this, so a faster one darkens the lamps but not the flash.
    const double flash = withFlash ? light_.flash * std::exp2(opening + sensitivity) : 0;

    static const QMap<quint32, int> presets{{1, 5200}, {2, 6000}, {3, 3200}, {4, 4000}, {5, 5500}, {8, 7000}};
    const quint32 balance = property(whiteBalance);
    // With balance 0 the white is the lamp's own colour, and lamp and white cancel out to 1 in
    // each channel. Flash light, which has the colour of 5200 K, still keeps its tint under other
    // lamps.
    const int balancedFor =
        balance == 9 ? int(property(colourTemperature)) : presets.value(balance, light_.kelvin); // 0: it finds out
    const FakeEosGain lamp = colourOfLamp(light_.kelvin), white = colourOfLamp(balancedFor),
                      daylight = colourOfLamp(5200);
    FakeEosGain gain;
    for (size_t i = 0; i < gain.size(); ++i)
        gain[i] = (lamps * lamp[i] + flash * daylight[i]) / white[i];
    return gain;
}

FakeEosBody::Answer FakeEosBody::handle(quint16 operation, const QList<quint32> &parameters,
                                        const QByteArray &dataOut) {
    // value() gives 0 for a parameter that the host left out.
    const quint32 first = parameters.value(0);
    switch (operation) {
    case 0x1001:
        return {ok, deviceInfo()};
    case 0x1009:
        // The greatest length there is; readObject() cuts it down to what the photo has.
        return readObject(first, 0, ~0u);
    case 0x101B:
        return readObject(first, parameters.value(1), parameters.value(2));
    case 0x9110:
        return setProperty(dataOut);
    case 0x9114:
        remote_ = first;
        return {};
    case 0x9115:
        if (first)
            for (const quint16 code : properties_.keys())
                reportProperty(code);
        return {};
    case 0x9116:
        return takeEvents();
    case 0x9117:
        if (!photos_.contains(first)) return {invalidObject};
        // From here on readObject() refuses this handle.
        photos_[first].confirmed = true;
        return {};
    case 0x911A:
        // Stays at 1000 however many photos are taken, until the power goes.
        properties_[freeShots].current = 1000;
        reportProperty(freeShots);
        return {};
    case 0x911B:
    // Accepted without any effect, so that a host can go on with its usual sequence.
    case 0x911C:
    case 0x913D:
        return {};
    case 0x9128:
        return press(first);
    case 0x9129:
        release(first);
        return {};
    case 0x9153:
        return viewFinder();
    case 0x9154:
        liveFocusing_ = true;
        reportFocus();
        return {};
    case 0x9160:
        liveFocusing_ = false;
        return {};
    default:
        return {notSupported};
    }
}

FakeEosBody::Answer FakeEosBody::setProperty(const QByteArray &block) {
    // Size, code and value, four bytes each. The check also keeps wordAt() within the block.
    if (block.size() != 12 || wordAt(block, 0) != 12) return {invalidParameter};
    const auto code = quint16(wordAt(block, 4));
    const quint32 value = wordAt(block, 8);
    if (!properties_.contains(code)) return {0x200A};
    Property &property = properties_[code];
    // For these two a 0 has to be among the choices as well, and it never is.
    const bool isExposure = code == aperture || code == shutterSpeed;
    // Live view is switched off with values that the camera does not offer.
    if ((value != 0 || isExposure) && !property.choices.contains(value)) return {invalidParameter};
    if (!isAutomatic(code)) property.current = value; // else it is accepted, and the camera keeps its own
    // Reported even if nothing changed, so that the host sees the value the camera kept.
    reportProperty(code);
    return {};
}

void FakeEosBody::reportProperty(quint16 code) {
    const Property &property = properties_[code];
    // The one property whose value is text; its number in properties_ is never sent.
    if (code == lensName) return queue(record(0xC189, {code}, QByteArray("RF-S18-45mm F4.5-6.3 IS STM") + '\0'), 0);
    queue(record(0xC189, {code, property.current}), 0);
    if (property.choices.isEmpty()) return;
    // A setting that the camera makes itself is reported with a list of no choices, which tells
    // the host that it can't be set now.
    const QList<quint32> choices = isAutomatic(code) ? QList<quint32>() : property.choices;
    queue(record(0xC18A, QList<quint32>{code, 3, quint32(choices.size())} + choices), 0);
}

void FakeEosBody::queue(QByteArray record, int afterMs, quint32 photo) {
    // The pace stretches or shortens every delay: at 0.1, 300 ms become 30.
    const std::chrono::microseconds delay(qint64(afterMs * 1000 * pace_));
    events_.append({Clock::now() + delay, std::move(record), photo});
}

FakeEosBody::Answer FakeEosBody::takeEvents() {
    QByteArray dataset;
    const auto now = Clock::now();
    // Events that aren't due stay for a later call, while those behind them may go ahead. A photo
    // counts as announced only when its record is really handed out, not when it is queued.
    events_.removeIf([&](const Event &event) {
        if (event.due > now) return false;
        dataset += event.record;
        if (event.photo) photos_[event.photo].announced = true;
        return true;
    });
    // A record of type 0 and nothing but its eight bytes closes the list, even an empty one.
    return {ok, dataset + record(0, {})};
}

FakeEosBody::Answer FakeEosBody::viewFinder() {
    // Both are needed: the mode at 1, and an output of 2 or 3, which have this bit.
    const bool on = properties_[liveMode].current == 1 && properties_[liveOutput].current & 2;
    const auto now = Clock::now();
    if (!on || now < nextFrameAt_) return {notReady};
    // 25 frames a second, whatever the moment at which they are fetched.
    const std::chrono::microseconds interval(qint64(40000 * pace_));
    // Counts from when the frame was due, not from when it was fetched: one due at 40 ms and
    // fetched at 50 is followed by one at 80. After a long pause only a few come at once, because
    // the schedule lags by one interval at most.
    nextFrameAt_ = std::max(nextFrameAt_ + interval, now - interval);
    ++framesGiven_;
    return {ok, record(1, {}, pictures_.liveFrame(gain(false)))};
}

FakeEosBody::Answer FakeEosBody::press(quint32 button) {
    if (button == 1) {
        halfPressed_ = true;
        reportFocus();
    } else {
        // Any button but 1 takes a photo at once, with no half press before it.
        fullyPressed_ = true;
        shoot();
    }
    return {};
}

void FakeEosBody::release(quint32 buttons) {
    // The number is a set here: 3 lets go of both.
    if (buttons & 1) halfPressed_ = false;
    if (buttons & 2) fullyPressed_ = false;
}

void FakeEosBody::reportFocus() {
    // A result set beforehand holds for one report; after it the status is 1 again.
    const quint8 status = std::exchange(nextFocus_, quint8(1));
    const char tail[8] = {0, 0, 0, 0, char(status), 0, 0, 0};
    queue(record(0xC1A5, {16, 0x100}, {tail, sizeof tail}), 300);
}

void FakeEosBody::shoot() {
    // Taken once as well, so the next photo is announced in the ordinary way.
    const FakeEosFault fault = std::exchange(nextNotice_, {.action = FakeEosFault::Answer});
    const auto notice = fault.action;
    // Worked out before photos_ grows. The first photo gets 0x90000001; if that is a RAW file, its
    // JPEG gets 0x90000002.
    const quint32 handle = 0x90000000 + quint32(photos_.size()) + 1;
    int delay = 400;
    if (notice == FakeEosFault::Raw) {
        photos_[handle] = {.bytes = QByteArray(100000, 'R'), .raw = true};
        announce(handle, delay, false);
        // The JPEG follows its RAW file by the fault's value, or by 500 ms, thus at 900.
        delay += fault.value ? fault.value : 500;
    }
    const quint32 jpeg = handle + (notice == FakeEosFault::Raw);
    // Photos get the flash, which live frames don't.
    photos_[jpeg] = {.bytes = pictures_.shoot(gain(true))};
    const quint32 target = properties_[destination].current;
    if (!(target & computer)) return announceOnCard(jpeg, delay);
    // Twice means a bare notice first and the full one 500 ms later, for the same handle. Silent
    // leaves the photo in place with no notice to the computer.
    const bool isBare = notice == FakeEosFault::Bare || notice == FakeEosFault::Twice;
    if (notice != FakeEosFault::Silent) announce(jpeg, delay, isBare);
    if (notice == FakeEosFault::Twice) announce(jpeg, delay + 500, false);
    // With destination 6 the card's notice comes 100 ms before the computer's.
    if (target != computer) announceCardCopy(jpeg, delay - 100);
}

void FakeEosBody::announceOnCard(quint32 handle, int afterMs) {
    const QByteArray name = QString::asprintf("IMG_%04d.JPG", int(handle & 0xFFFF)).toLatin1();
    const auto size = quint32(photos_[handle].bytes.size());
    queue(record(0xC181, {handle, 0, 0x3801, 0, 0, size, 0, 0}, name + '\0'), afterMs, handle);
}

// The same photo once more, under a handle of its own.
void FakeEosBody::announceCardCopy(quint32 handle, int afterMs) {
    // 0x90000001 becomes 0x98000001. The low half stays, and with it the number in the file's
    // name.
    const quint32 copy = handle | 0x08000000;
    const QByteArray bytes = photos_[handle].bytes;
    photos_[copy] = {.bytes = bytes};
    announceOnCard(copy, afterMs);
}

void FakeEosBody::announce(quint32 handle, int afterMs, bool bare) {
    // Nothing but the handle: the host learns neither name nor size.
    if (bare) return queue(record(0x4002, {handle}), afterMs, handle);
    const Photo &photo = photos_[handle];
    // 0x90000002 after a RAW file is IMG_0001.JPG beside IMG_0001.CR3. value() adds no entry for a
    // handle that isn't there, as [] would, and so leaves the count behind the next handle alone.
    const int number = int(handle & 0xFFFF) - photos_.value(handle - 1).raw; // a RAW file and its JPEG share one
    const QByteArray name = QString::asprintf("IMG_%04d.%s", number, photo.raw ? "CR3" : "JPG").toLatin1();
    const quint32 format = photo.raw ? 0xB108 : 0x3801;
    queue(record(0xC186, {handle, format, 0, quint32(photo.bytes.size()), 0}, name + '\0'), afterMs, handle);
}

FakeEosBody::Answer FakeEosBody::readObject(quint32 handle, quint32 offset, quint32 length) {
    const auto photo = photos_.find(handle);
    if (photo == photos_.end() || photo->confirmed || photo->lost) return {invalidObject};
    // Summed in 64 bits, since an offset and the greatest length would overflow 32. Any read that
    // reaches the end counts as fetched, whether or not the earlier parts were read.
    if (offset + qint64(length) >= photo->bytes.size()) photo->fetched = true;
    // Gives what is left: 65536 bytes asked for at 65536 in a photo of 100000 yield 34464.
    return {ok, photo->bytes.mid(offset, qsizetype(length))};
}
