/*
 * Plays a PTP camera in memory. A request enters at handle(), which applies the script's faults
 * and the rules of session and transaction, then passes to obey(), where a maker's class may
 * answer before the common code does. What takes time is put off with later() and has no thread of
 * its own: advance() runs it, under the lock, when handle(), nextEvent() or isWriting() comes by.
 * Photos and events meet the program that way, through the same files and event queue.
 */
#include "platform/scripted_cameras/scripted_camera.h"

#include <algorithm>

namespace {

constexpr uint32_t storage = 0x00010001;
constexpr uint16_t invalidTransaction = 0x2004, propertyNotSupported = 0x200A;

void append(PtpBytes &bytes, const PtpBytes &more) { bytes.insert(bytes.end(), more.begin(), more.end()); }

// A PTP string is a count byte, which includes the closing zero, then 16-bit letters; an empty one
// is the count 0 alone. "AB" gives 3, 'A', 'B', 0. The count is one byte, so a text can have at
// most 254 letters.
void appendText(PtpBytes &bytes, const std::string &text) {
    bytes.push_back(text.empty() ? 0 : uint8_t(text.size() + 1));
    for (const char letter : text)
        ptpAppend16(bytes, uint8_t(letter));
    if (!text.empty()) ptpAppend16(bytes, 0);
}

// A PTP array: a 32-bit count, then the elements. The caller passes the writer, as handles take 32
// bits and codes 16.
template <class Append>
void appendList(PtpBytes &bytes, const auto &values, Append one) {
    ptpAppend32(bytes, uint32_t(values.size()));
    for (const auto value : values)
        one(bytes, value);
}

} // namespace

// Members are initialised in the order of the header: about_ comes before setup_, so asItStands()
// reads the setup before it is moved away, and pictures_ and faults_ then read the member.
ScriptedCamera::ScriptedCamera(About about, Setup setup)
    : about_(asItStands(std::move(about), setup)), setup_(std::move(setup)),
      pictures_(setup_.photoFolder, setup_.firstNumber), faults_(setup_.faults) {}

// A card reader loses every operation but these, so handle() refuses 0x100E before obey() sees it.
ScriptedCamera::About ScriptedCamera::asItStands(About about, const Setup &setup) {
    if (setup.isCardReader) about.operations = {0x1001, 0x1002, 0x1003, 0x1004, 0x1007, 0x1008, 0x1009};
    return about;
}

bool ScriptedCamera::isOffered(uint16_t operation) const {
    return std::ranges::find(about_.operations, operation) != about_.operations.end();
}

// The fields have no names on the wire, only their order, so none can be left out: an empty text
// or list still writes its zero count.
PtpBytes ScriptedCamera::deviceInfo() const {
    PtpBytes bytes;
    ptpAppend16(bytes, 100);
    ptpAppend32(bytes, about_.extension);
    ptpAppend16(bytes, 100);
    appendText(bytes, "");
    ptpAppend16(bytes, 0);
    std::vector<uint16_t> codes;
    appendList(bytes, about_.operations, ptpAppend16);
    appendList(bytes, about_.events, ptpAppend16);
    if (isOffered(0x1014)) // else it tells them in its own way
        for (const auto &[code, property] : properties_)
            codes.push_back(code);
    appendList(bytes, codes, ptpAppend16);
    // Once for what it can capture, once for what it can store.
    appendList(bytes, std::array{jpeg}, ptpAppend16);
    appendList(bytes, std::array{jpeg}, ptpAppend16);
    for (const std::string &text : {about_.maker, about_.model, std::string("1.0"), setup_.serial})
        appendText(bytes, text);
    return bytes;
}

// Describes a property with its value now. With the choices 2, 4 and 6 it is marked writable, and
// form 2, a count of 3 and the three values follow; without choices it is marked read-only and
// ends after form 0.
PtpBytes ScriptedCamera::describe(uint16_t code, const Property &property) const {
    PtpBytes bytes;
    ptpAppend16(bytes, code);
    ptpAppend16(bytes, property.type);
    bytes.push_back(!property.choices.empty());
    // The current value goes out twice, as the default and as the current one.
    append(bytes, PtpType::encode(property.type, property.current));
    append(bytes, PtpType::encode(property.type, property.current));
    bytes.push_back(property.choices.empty() ? 0 : 2);
    if (property.choices.empty()) return bytes;
    ptpAppend16(bytes, uint16_t(property.choices.size()));
    for (const int64_t choice : property.choices)
        append(bytes, PtpType::encode(property.type, choice));
    return bytes;
}

PtpBytes ScriptedCamera::describe(const File &file) {
    PtpBytes bytes;
    ptpAppend32(bytes, storage);
    ptpAppend16(bytes, file.format);
    ptpAppend16(bytes, 0);
    ptpAppend32(bytes, uint32_t(file.bytes.size()));
    // Zeros for the fixed fields between size and name: thumbnail, picture dimensions, parent,
    // association and sequence number.
    bytes.resize(bytes.size() + 40);
    appendText(bytes, file.name);
    bytes.resize(bytes.size() + 3); // dates and keywords: none
    return bytes;
}

bool ScriptedCamera::takesData(uint16_t operation) const { return operation == 0x1016; }

std::optional<FakeEosFault> ScriptedCamera::nextFault(uint32_t step) { return takeFault(faults_, step); }

// Faults come before the checks of session and transaction, so a request that is silenced,
// answered by the script or cut off by unplugging has no effect and leaves its transaction id
// unused. Delayed and shortened ones are carried out as usual.
ScriptedCamera::Answer ScriptedCamera::handle(const Request &request) {
    constexpr uint16_t getDeviceInfo = 0x1001, openSession = 0x1002, closeSession = 0x1003;
    std::unique_lock lock(mutex_);
    // First what has fallen due, so that the request sees the camera as it is now.
    advance();
    if (trace_.size() > 100'000) trace_.clear(); // live view adds thousands a minute
    trace_.push_back(request.operation);
    const auto fault = nextFault(request.operation);
    const auto action = fault ? fault->action : FakeEosFault::Light;
    if (action == FakeEosFault::Silent) return {.isSilent = true};
    if (action == FakeEosFault::Answer) return {uint16_t(fault->value)};
    if (action == FakeEosFault::Delay)
        changed_.wait_for(lock, std::chrono::milliseconds(fault->value), [] { return false; });
    if (action == FakeEosFault::Unplug) {
        // The mutex isn't recursive: a callback that came back with plugOut() while it was held
        // would deadlock.
        lock.unlock();
        if (onPulled) onPulled(fault->value);
        return {.isSilent = true};
    }

    if (request.operation == getDeviceInfo) return {PtpCode::Ok, deviceInfo()};
    if (request.operation == openSession) {
        if (std::exchange(isOpen_, true)) return {PtpCode::SessionAlreadyOpen};
        // Ids start anew with each session; the first must be above 0.
        lastTransaction_ = 0;
        return {};
    }
    if (!isOpen_) return {PtpCode::SessionNotOpen};
    const bool isOfNextProgram = request.transactionId == 1; // which goes on with the session of a killed one
    // Ids must rise but may skip: after 7, 9 is taken and 7 or 5 refused. Only 1 is welcome at any
    // time.
    if (request.transactionId <= lastTransaction_ && !isOfNextProgram) return {invalidTransaction};
    lastTransaction_ = request.transactionId;
    if (request.operation == closeSession) {
        isOpen_ = isLive_ = false;
        endSession();
        return {};
    }
    Answer answer = isOffered(request.operation) ? obey(request) : Answer{PtpCode::OperationNotSupported};
    // The command has been carried out and its code stays; only the data are halved, 9 bytes to 4.
    if (action == FakeEosFault::Short) answer.data.resize(answer.data.size() / 2);
    return answer;
}

// The common operations, and the fallback for a maker's class. The first parameter is looked up
// both as a property and as a file before the operation is known, so either may be missing and
// each case checks the one it needs.
ScriptedCamera::Answer ScriptedCamera::obey(const Request &request) {
    const uint32_t first = request.parameter(0);
    const auto property = properties_.find(uint16_t(first));
    const File *object = file(first);
    PtpBytes bytes;
    switch (request.operation) {
    case 0x1004:
        appendList(bytes, std::array{storage}, ptpAppend32);
        return {PtpCode::Ok, bytes};
    case 0x1007: {
        std::vector<uint32_t> handles;
        for (const auto &[handle, file] : files_)
            handles.push_back(handle);
        appendList(bytes, handles, ptpAppend32);
        return {PtpCode::Ok, bytes};
    }
    case 0x1008:
        return object ? Answer{PtpCode::Ok, describe(*object)} : Answer{invalidObject};
    case 0x1009:
        if (!object) return {invalidObject};
        return give(object->bytes);
    case 0x101B: // from an offset on, up to so many bytes
        // mid() cuts at the end: of a file of 10 bytes, offset 8 and length 5 give 2 bytes.
        return object ? give(object->bytes.mid(request.parameter(1), request.parameter(2))) : Answer{invalidObject};
    case 0x100B:
        // Deleting the same handle twice fails the second time.
        return {files_.erase(first) ? PtpCode::Ok : invalidObject};
    case 0x100E:
        // Answers at once; the photo follows as events.
        shoot();
        return {};
    case 0x1014:
        return property == properties_.end() ? Answer{propertyNotSupported}
                                             : Answer{PtpCode::Ok, describe(property->first, property->second)};
    case 0x1015:
        return property == properties_.end()
                   ? Answer{propertyNotSupported}
                   : Answer{PtpCode::Ok, PtpType::encode(property->second.type, property->second.current)};
    case 0x1016:
        return set(uint16_t(first), request.data);
    default:
        return {PtpCode::OperationNotSupported};
    }
}

// Takes a value only if it has the exact size of the property's type and, where there are choices,
// is one of them. A refused value leaves the old one in place.
ScriptedCamera::Answer ScriptedCamera::set(uint16_t code, PtpView value) {
    const auto property = properties_.find(code);
    if (property == properties_.end()) return {propertyNotSupported};
    // References into the map, so that assigning to current changes the property itself.
    auto &[type, current, choices] = property->second;
    if (value.size() != PtpType::size(type)) return {invalidParameter};
    const auto wanted = int64_t(PtpDataReader(value).readNumber(value.size()));
    if (!choices.empty() && std::ranges::find(choices, wanted) == choices.end()) return {invalidParameter};
    current = wanted;
    return {};
}

// Takes the picture and decides which files come of it. The first shot is DSC_1001. A silent fault
// gives no files, although the shot is counted and latestPhoto_ has changed.
std::vector<ScriptedCamera::File> ScriptedCamera::expose() {
    latestPhoto_ = pictures_.shoot(asTaken);
    const std::string name = "DSC_" + std::to_string(1000 + ++shots_);
    std::vector<File> files{{latestPhoto_, jpeg, name + ".JPG"}};
    const auto fault = nextFault(FakeEosFault::Notice);
    if (fault && fault->action == FakeEosFault::Silent) return {};
    constexpr uint16_t undefined = 0x3000;
    // The raw file goes before the JPEG; a negative value then drops the JPEG from the end and
    // leaves the raw file alone.
    if (fault && fault->action == FakeEosFault::Raw)
        files.insert(files.begin(), {QByteArray(100000, 'R'), undefined, name + ".RAW"});
    if (fault && fault->action == FakeEosFault::Raw && fault->value < 0) files.pop_back();
    return files;
}

void ScriptedCamera::shoot() {
    constexpr uint16_t captureComplete = 0x400D;
    // expose() runs now, so picture and fault belong to the moment of the press; only storing and
    // announcing wait. Each file is kept before its event is queued, so an announced handle can be
    // fetched, and the end of the capture is told last.
    later(400, [this, files = expose()] {
        for (const File &file : files)
            tell({newObject_, {keep(file)}});
        tell({captureComplete, {}});
    });
}

// One above the highest handle still there, so the number of a deleted newest file is given again.
uint32_t ScriptedCamera::keep(File file) {
    const uint32_t handle = files_.empty() ? 0x00010001 : files_.rbegin()->first + 1;
    files_.emplace(handle, std::move(file));
    return handle;
}

// Points into the map: valid until that file is deleted or the card changed.
const ScriptedCamera::File *ScriptedCamera::file(uint32_t handle) const {
    const auto found = files_.find(handle);
    return found == files_.end() ? nullptr : &found->second;
}

// 30 a second, whatever the moment at which they are fetched.
QByteArray ScriptedCamera::liveFrame() {
    constexpr std::chrono::microseconds interval(33333);
    const auto now = Clock::now();
    if (!isLive_ || now < nextFrameAt_) return {};
    // Counts on from when the frame was due, not from when it was fetched: 10 ms late, the next is
    // still due 33 ms after the first. After a pause of a second the second term limits the
    // catching up to two more frames at once instead of thirty.
    nextFrameAt_ = std::max(nextFrameAt_ + interval, now - interval);
    return pictures_.liveFrame(asTaken);
}

// The header is only zeros, of the length the maker's class asks for.
ScriptedCamera::Answer ScriptedCamera::giveLiveFrame(qsizetype headerSize, uint16_t notYet) {
    const QByteArray frame = liveFrame();
    return frame.isEmpty() ? Answer{notYet} : give(QByteArray(headerSize, 0) + frame);
}

// With a pace of 0.1, 400 ms become 40. Things due at the same time keep the order in which they
// were added. The notification makes a waiting nextEvent() look again for the earliest one.
void ScriptedCamera::later(int ms, std::function<void()> happening) {
    happenings_.emplace(Clock::now() + std::chrono::microseconds(int64_t(ms * 1000 * setup_.pace)),
                        std::move(happening));
    changed_.notify_all();
}

void ScriptedCamera::tell(PtpEvent event) {
    // Only events that carry something, such as a new handle, set the time; the end of a capture
    // doesn't move it.
    if (!event.parameters.empty()) announcedAt_ = Clock::now();
    events_.push_back(std::move(event));
    changed_.notify_all();
}

void ScriptedCamera::advance() {
    while (!happenings_.empty() && happenings_.begin()->first <= Clock::now()) {
        // Taken out of the map before it runs, as it may add others with later(). It runs with the
        // lock held, so it must not call a method that locks.
        const auto happening = happenings_.extract(happenings_.begin());
        happening.mapped()();
    }
}

// Waits no longer than the next happening, because nobody else may come to run it. With a limit of
// 0 it still looks once; what falls due at the deadline itself is left for the next call.
std::optional<PtpEvent> ScriptedCamera::nextEvent(std::chrono::milliseconds limit) {
    const auto deadline = Clock::now() + limit;
    std::unique_lock lock(mutex_);
    for (;;) {
        advance();
        if (!events_.empty()) {
            const PtpEvent event = events_.front();
            events_.erase(events_.begin());
            return event;
        }
        const auto next = happenings_.empty() ? deadline : std::min(deadline, happenings_.begin()->first);
        changed_.wait_until(lock, next);
        if (Clock::now() >= deadline) return {};
    }
}

// Files, queued events and pending happenings stay; only the session and live view end.
void ScriptedCamera::plugOut() {
    const std::lock_guard lock(mutex_);
    isOpen_ = isLive_ = false;
    endSession();
}

// Goes past handle(): it needs no session and leaves no trace.
void ScriptedCamera::pressByHand() {
    const std::lock_guard lock(mutex_);
    shoot();
}

// A camera goes on counting on another card, and all begin with the same number.
void ScriptedCamera::changeCard(const QList<QByteArray> &photos) {
    const std::lock_guard lock(mutex_);
    // If the highest handle was 0x00010005, the new card begins at 0x00010006; with no files, at
    // 0x00010001. No event tells of the new files.
    uint32_t handle = files_.empty() ? 0x00010000 : files_.rbegin()->first;
    files_.clear();
    for (const QByteArray &photo : photos)
        files_.emplace(++handle, File{photo, jpeg, "DSC_0001.JPG"});
}

void ScriptedCamera::addFault(const FakeEosFault &fault) {
    const std::lock_guard lock(mutex_);
    faults_ << fault;
}

std::vector<uint16_t> ScriptedCamera::trace() {
    const std::lock_guard lock(mutex_);
    return std::exchange(trace_, {});
}

bool ScriptedCamera::isFree() {
    const std::lock_guard lock(mutex_);
    return !isOpen_ && !isLive_;
}

QByteArray ScriptedCamera::latestPhoto() {
    const std::lock_guard lock(mutex_);
    return latestPhoto_;
}

bool ScriptedCamera::isWriting() {
    const std::lock_guard lock(mutex_);
    // What is already due is finished first. Any pending happening counts, a focusing as well as a
    // photo.
    advance();
    return !happenings_.empty();
}

// Compares whole contents, and leaves out files that are only in the camera's memory.
bool ScriptedCamera::hasOnCard(const QByteArray &photo) {
    const std::lock_guard lock(mutex_);
    return std::ranges::any_of(files_,
                               [&](const auto &kept) { return kept.second.isOnCard && kept.second.bytes == photo; });
}

int ScriptedCamera::shots() {
    const std::lock_guard lock(mutex_);
    return shots_;
}

ScriptedCamera::Clock::time_point ScriptedCamera::announcedAt() {
    const std::lock_guard lock(mutex_);
    return announcedAt_;
}
