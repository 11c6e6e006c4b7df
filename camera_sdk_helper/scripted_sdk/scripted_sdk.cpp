// Plays Canon's SDK with one camera. It does nothing for whoever asks in a wrong way, and ends programs that would
// crash the real one, or leave something behind in it.
#include "camera_sdk_helper/scripted_sdk/judge.h"
#include "camera_sdk_helper/scripted_sdk/world.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <fstream>
#include <iterator>

namespace {

constexpr uint32_t unknown_property = 0x50;

World *world = nullptr;

// Hands out one more reference, which the program must give back through EdsRelease. `held` keeps
// the object alive under its address until then; lending it again only raises the count.
EdsRef lend(const std::shared_ptr<EdsObject> &object) {
    ++object->references;
    world->held[object.get()] = object;
    return object.get();
}

// Looks the address up before following it, so a stale pointer ends in a sentence and not in a
// read of freed memory. `as<EdsObject>` accepts an object of whatever kind.
template <class Kind>
Kind &as(EdsRef object, const char *function) {
    if (!world->held.contains(object)) complain("%s for something that was released", function);
    const auto wanted = dynamic_cast<Kind *>(object);
    if (!wanted) complain("%s for another kind of object", function);
    return *wanted;
}

// Nothing is said to a camera outside a session, and a dead one answers everything alike.
uint32_t reach(Camera &camera, const char *function, bool in_session = true) {
    // A camera keeps the cable count at which it was listed. After pulling and plugging, 0 has
    // become 2, so the old camera stays dead and the program has to list cameras anew.
    if (camera.plugging != plugging()) {
        camera.told_that_it_is_dead = true;
        return eds::session_handle_invalid;
    }
    if (in_session && !camera.open) complain("%s without a session", function);
    return eds::ok;
}

uint32_t shoot(Camera &camera) {
    const Scene now = scene();
    const auto waits = [](const auto &file) { return file->transfer != File::Idle; };
    // A photo meant for the computer blocks the shutter until its download is completed or
    // cancelled.
    if (std::ranges::any_of(camera.for_computer, waits)) return eds::device_busy;
    if (camera.shows_live_view()) complain("the shutter during live view");
    for (const auto &file : world->photos->children)
        if (static_cast<File &>(*file).transfer == File::Moving) complain("the shutter during a download");
    if (!now.focuses) return eds::no_focus;
    // Without a card the photo goes to the computer, whatever `save_to` says.
    const bool to_card = !camera.children.empty() && camera.properties[eds::save_to] != eds::to_computer;
    if (!to_card && !camera.has_room) complain("the shutter without a place for the photo");
    std::puts("shutter");
    // Counts even when the script then loses the photo.
    ++world->shots;
    // The raw file comes first, so a program that takes the first file announced gets the wrong
    // one.
    for (const std::string kind : {"CR3", "JPG"}) {
        if ((kind == "CR3" && !now.raw_first) || !now.stores) continue;
        const auto file = world->store(to_card ? world->photos : nullptr, kind);
        if (!to_card) {
            file->transfer = File::Requested;
            camera.for_computer.push_back(file);
        }
        if (now.announces)
            camera.news.push_back({now.late, to_card ? eds::item_created : eds::transfer_requested, file});
    }
    return eds::ok;
}

} // namespace

// A macro, so that __func__ is the name of the SDK's function, which the script's steps are
// compared with, and so that it can return from there. `call` lives to the end of the function and
// keeps other threads out until then.
#define ENTER                                                                                                          \
    const Call call(__func__);                                                                                         \
    if (call.code) return call.code
#define REACH(camera)                                                                                                  \
    if (const uint32_t code = reach(camera, __func__)) return code

uint32_t EdsInitializeSDK() {
    // Read once in the life of the process, so initialising again doesn't start the script over.
    // It stands before ENTER so that a step can already apply to this function.
    static const bool has_read_script = [] {
        const char *path = std::getenv("BOOTH_CAMERA_SCRIPT");
        if (!path) return false;
        std::ifstream file(path);
        scripted_sdk_play(std::string(std::istreambuf_iterator<char>(file), {}).c_str());
        return true;
    }();
    (void)has_read_script;
    // Has to come before ENTER, which ends the program while no thread is known as the SDK's.
    begin_judging();
    ENTER;
    std::puts("Scripted camera SDK"); // makers do, wherever that goes
    std::fflush(stdout);
    // Kept when the SDK is terminated, so the card and the count of shots carry over to the next
    // start.
    if (!world) world = new World;
    return eds::ok;
}

uint32_t EdsTerminateSDK() {
    {
        // The inner block ends the Call before the SDK's thread is forgotten. Otherwise another
        // thread that initialises next might still find a call going on.
        ENTER;
        // A session may stay open if its camera was unplugged, since closing it could crash.
        for (const auto &camera : world->cameras)
            if (static_cast<Camera &>(*camera).open && !static_cast<Camera &>(*camera).told_that_it_is_dead &&
                static_cast<Camera &>(*camera).plugging == plugging())
                complain("the end during a session");
        if (!world->held.empty()) complain("the end with %zu objects that weren't released", world->held.size());
        world->cameras.clear();
    }
    end_judging();
    return eds::ok;
}

uint32_t EdsGetCameraList(EdsRef *list) {
    ENTER;
    const auto made = std::make_shared<EdsObject>();
    // With the cable out, the list is empty but the answer is still ok.
    if (plugging() % 2 == 0) {
        auto &cameras = world->cameras;
        // Each plugging gets a camera of its own, so the same cable count gives the same object. A
        // script's card settings take effect only here, when a new camera is made.
        if (cameras.empty() || static_cast<Camera &>(*cameras.back()).plugging != plugging()) {
            const auto camera = std::make_shared<Camera>();
            camera->plugging = plugging();
            if (scene().has_card) camera->children.push_back(world->card);
            world->fill_card(scene().old_photos);
            cameras.push_back(camera);
        }
        made->children.push_back(cameras.back());
    }
    *list = lend(made);
    return eds::ok;
}

uint32_t EdsGetChildCount(EdsRef parent, uint32_t *count) {
    ENTER;
    *count = uint32_t(as<EdsObject>(parent, __func__).children.size());
    return eds::ok;
}

uint32_t EdsGetChildAtIndex(EdsRef parent, int32_t index, EdsRef *child) {
    ENTER;
    const auto &children = as<EdsObject>(parent, __func__).children;
    // An index out of range gets a code and doesn't end the program.
    if (index < 0 || size_t(index) >= children.size()) return eds::invalid_parameter;
    *child = lend(children[size_t(index)]);
    return eds::ok;
}

uint32_t EdsRetain(EdsRef object) {
    ENTER;
    ++as<EdsObject>(object, __func__).references;
    return eds::ok;
}

uint32_t EdsRelease(EdsRef object) {
    ENTER;
    // Drops only the share that the program held. A camera or a file on the card lives on, because
    // the world still owns it.
    if (--as<EdsObject>(object, __func__).references == 0) world->held.erase(object);
    return eds::ok;
}

uint32_t EdsGetDeviceInfo(EdsRef object, EdsDeviceInfo *info) {
    ENTER;
    // Can be asked before a session is opened, hence `false`.
    if (const uint32_t code = reach(as<Camera>(object, __func__), __func__, false)) return code;
    *info = {};
    std::strcpy(info->port, "USB");
    // Contains quotation marks and letters outside ASCII, so text formats that the name is put
    // into must escape or encode it.
    std::strcpy(info->description, "Canon EOS \"模拟\"");
    return eds::ok;
}

uint32_t EdsOpenSession(EdsRef object) {
    ENTER;
    auto &camera = as<Camera>(object, __func__);
    if (const uint32_t code = reach(camera, __func__, false)) return code;
    if (camera.open) complain("a second session with one camera");
    camera.open = true;
    return eds::ok;
}

uint32_t EdsCloseSession(EdsRef object) {
    ENTER;
    auto &camera = as<Camera>(object, __func__);
    // Must stand before REACH, which sets this flag itself. So the first close after the cable was
    // pulled is answered with a code, and only the next one ends the program.
    if (camera.told_that_it_is_dead) complain("a dead session was closed: this crashes");
    REACH(camera);
    if (camera.button != eds::released) complain("the end of a session with the shutter button pressed");
    camera.open = false;
    // Handlers, news and waiting photos end with the session, so the next one has to register its
    // handlers again. Properties other than the live view's mode keep their values.
    camera.handlers.clear();
    camera.news.clear();
    camera.for_computer.clear();
    camera.properties[eds::evf_mode] = 0;
    return eds::ok;
}

uint32_t EdsSendCommand(EdsRef object, uint32_t command, int32_t parameter) {
    ENTER;
    auto &camera = as<Camera>(object, __func__);
    REACH(camera);
    if (command == eds::take_picture) return shoot(camera);
    if (command != eds::press_shutter_button) return eds::ok;
    // The button stays as it was, so a failed half press needs no release.
    if (parameter == eds::halfway && !scene().focuses) return eds::no_focus;
    // Set before the shot, so the button counts as pressed even if shoot() returns a code. The
    // program must release it before it closes the session.
    camera.button = parameter;
    return parameter == eds::completely ? shoot(camera) : uint32_t(eds::ok);
}

uint32_t EdsSendStatusCommand(EdsRef object, uint32_t, int32_t) {
    ENTER;
    REACH(as<Camera>(object, __func__));
    return eds::ok;
}

uint32_t EdsSetPropertyData(EdsRef object, uint32_t property, int32_t, uint32_t size, const void *data) {
    ENTER;
    auto &camera = as<Camera>(object, __func__);
    REACH(camera);
    // Looks the property up without creating it, so only those that the camera came with can be
    // set.
    const auto known = camera.properties.find(property);
    const bool is_short = property == 0x106; // takes 16 bits only
    if (known == camera.properties.end()) return unknown_property;
    if (size != (is_short ? 2 : 4) && property != eds::evf_mode) return eds::invalid_parameter;
    // Cleared first, because a value of 2 bytes would otherwise leave the upper half of the old
    // one.
    known->second = 0;
    std::memcpy(&known->second, data, std::min<size_t>(size, 4));
    if (property == eds::save_to) camera.counts_shots = 2;
    return eds::ok;
}

uint32_t EdsGetPropertySize(EdsRef object, uint32_t property, int32_t, uint32_t *type, uint32_t *size) {
    ENTER;
    if (const uint32_t code = reach(as<Camera>(object, __func__), __func__, false)) return code;
    *type = 2;
    *size = property == eds::serial_text ? 13 : 4;
    return eds::ok;
}

uint32_t EdsGetPropertyData(EdsRef object, uint32_t property, int32_t, uint32_t size, void *data) {
    ENTER;
    auto &camera = as<Camera>(object, __func__);
    if (const uint32_t code = reach(camera, __func__, false)) return code;
    // Zeroed before anything else is decided, so a short answer, or a refusal below, leaves no old
    // bytes in the caller's buffer.
    std::memset(data, 0, size);
    const auto give = [&](const void *value, size_t length) {
        std::memcpy(data, value, std::min<size_t>(size, length));
        return uint32_t(eds::ok);
    };
    // One character in each 32-bit number, so the answer is 16 bytes long and not a plain string.
    constexpr uint32_t firmware[4] = {'1', '.', '2', 0};
    // After `save_to` is set, the next two reads find 0 shots and the third finds 999. A read of
    // another property counts as one of the two.
    const int32_t shots = camera.counts_shots > 0 ? --camera.counts_shots, 0 : 999;
    const auto known = camera.properties.find(property);
    if (property == eds::serial_text) return give("012345678901", 13);
    if (property == eds::port_text) return give("1-2", 4);
    if (property == eds::firmware) return give(firmware, sizeof firmware);
    // A single byte in the zeroed buffer: read as a little-endian integer of 32 bits, it gives 80.
    if (property == eds::battery_level) return give("\x50", 1);
    if (property == eds::available_shots) return give(&shots, sizeof shots);
    if (known == camera.properties.end()) return unknown_property;
    if (property == 0x106 && size != 2) return eds::invalid_parameter;
    return give(&known->second, 4);
}

uint32_t EdsGetPropertyDescEx(EdsRef object, uint32_t property, EdsPropertyDesc *description) {
    ENTER;
    REACH(as<Camera>(object, __func__));
    *description = {};
    // `count` starts at 0 and is also the index, so it ends at 7 here. Other properties get an
    // empty list and ok.
    if (property == 0x402) // the ISO
        for (const int32_t value : {0, 0x48, 0x50, 0x58, 0x60, 0x68, 0x70})
            description->values[description->count++] = value;
    return eds::ok;
}

uint32_t EdsGetPropertyDesc(EdsRef, uint32_t, EdsPropertyDesc *) {
    ENTER;
    return unknown_property;
}

uint32_t EdsSetObjectEventHandler(EdsRef object, uint32_t event, eds::ObjectHandler handler, void *context) {
    ENTER;
    auto &camera = as<Camera>(object, __func__);
    REACH(camera);
    // One handler for each event: a second one replaces the first. `context` is kept as a bare
    // pointer and must stay valid until the session is closed.
    camera.handlers[event] = {handler, context};
    return eds::ok;
}
uint32_t EdsSetPropertyEventHandler(EdsRef object, uint32_t, eds::PropertyHandler, void *) {
    ENTER;
    // The handler isn't stored, so no property event ever reaches it; only the session is checked.
    return reach(as<Camera>(object, __func__), __func__);
}
uint32_t EdsSetCameraStateEventHandler(EdsRef object, uint32_t, eds::StateHandler, void *) {
    ENTER;
    return reach(as<Camera>(object, __func__), __func__);
}

uint32_t EdsGetEvent() {
    ENTER;
    for (const auto &object : world->cameras) {
        auto &camera = static_cast<Camera &>(*object);
        if (camera.plugging != plugging() || !camera.open || camera.news.empty()) continue;
        // With `photo late 2`, the first two calls only count down and the third delivers. Only
        // the front counts, so a JPEG behind a raw file begins its own countdown once that is
        // gone.
        if (camera.news.front().after-- > 0) continue;
        const Camera::News news = camera.news.front();
        // Taken off, and copied, before the handler runs, because the handler may call the SDK and
        // change the queue.
        camera.news.pop_front();
        auto asked = camera.handlers.find(news.event);
        // A handler for the very event goes before the one for all. If there is neither, the news
        // is lost, since it has left the queue already.
        if (asked == camera.handlers.end()) asked = camera.handlers.find(eds::any_object_event);
        if (asked == camera.handlers.end()) continue;
        const EdsRef item = lend(news.file); // for as long as the handler runs
        asked->second.first(news.event, item, asked->second.second);
        EdsRelease(item);
    }
    return eds::ok;
}

uint32_t EdsCreateMemoryStream(uint64_t size, EdsRef *stream) {
    ENTER;
    const auto made = std::make_shared<Stream>();
    // Only reserves room: the length stays 0 until something is downloaded into the stream.
    made->bytes.reserve(size);
    *stream = lend(made);
    return eds::ok;
}

uint32_t EdsCreateEvfImageRef(EdsRef stream, EdsRef *image) {
    ENTER;
    const auto made = std::make_shared<EvfImage>();
    // Takes no reference to the stream, so the program must keep the stream as long as it
    // downloads into the image.
    made->stream = &as<Stream>(stream, __func__);
    *image = lend(made);
    return eds::ok;
}

uint32_t EdsDownloadEvfImage(EdsRef object, EdsRef image) {
    ENTER;
    auto &camera = as<Camera>(object, __func__);
    REACH(camera);
    // Looks the stream up again by its address, which catches one that was released before its
    // image.
    auto &stream = as<Stream>(as<EvfImage>(image, __func__).stream, __func__);
    if (!camera.shows_live_view()) return eds::no_frame_yet;
    // Replaces the stream's bytes, so a pointer fetched earlier may no longer hold.
    stream.bytes = world->pictures.frame(camera.frames++);
    return eds::ok;
}

uint32_t EdsStopLiveView(EdsRef object) {
    ENTER;
    auto &camera = as<Camera>(object, __func__);
    REACH(camera);
    camera.properties[eds::evf_mode] = 0;
    return eds::ok;
}

// The pointer belongs to the stream: it ends with the stream's release or its next download.
uint32_t EdsGetPointer(EdsRef stream, void **data) {
    ENTER;
    *data = as<Stream>(stream, __func__).bytes.data();
    return eds::ok;
}
uint32_t EdsGetLength(EdsRef stream, uint64_t *length) {
    ENTER;
    *length = as<Stream>(stream, __func__).bytes.size();
    return eds::ok;
}

uint32_t EdsSetCapacity(EdsRef object, EdsCapacity capacity) {
    ENTER;
    auto &camera = as<Camera>(object, __func__);
    REACH(camera);
    // 1000 clusters of 512 bytes with `reset` 1 make room. The same with `reset` 0 doesn't, and
    // also takes away room that was granted before.
    camera.has_room = capacity.free_clusters > 0 && capacity.bytes_a_cluster >= 512 && capacity.reset == 1;
    return eds::ok;
}

uint32_t EdsGetVolumeInfo(EdsRef volume, EdsVolumeInfo *info) {
    ENTER;
    *info = {.storage_type = as<Folder>(volume, __func__).storage_type, .capacity = 64ull << 30, .free_bytes = 1 << 30};
    return eds::ok;
}

// Atomic, because the count is read without a Call and so from whatever thread.
static std::atomic<int> items_described = 0;
int scripted_sdk_items_described() { return items_described; }

uint32_t EdsGetDirectoryItemInfo(EdsRef item, EdsItemInfo *info) {
    ENTER;
    ++items_described;
    *info = {};
    // An item doesn't know its camera, so only the cable's present state counts. Once it is in
    // again, items from before are described as usual.
    if (plugging() % 2) return eds::communication_error;
    std::string name;
    if (const auto folder = dynamic_cast<Folder *>(&as<EdsObject>(item, __func__))) {
        name = folder->name;
        info->is_folder = 1;
    } else {
        const auto &file = as<File>(item, __func__);
        name = file.name;
        info->size = file.size;
        // The shot's number stands in for the time, so a later shot has a larger value.
        info->date_time = uint32_t(file.shot);
    }
    std::strcpy(info->name, name.c_str());
    return eds::ok;
}

uint32_t EdsDownload(EdsRef item, uint64_t size, EdsRef stream) {
    ENTER;
    auto &file = as<File>(item, __func__);
    if (plugging() % 2) return eds::communication_error;
    // The size must be exactly the one that EdsGetDirectoryItemInfo gave.
    if (size != file.size) complain("a download of %llu bytes instead of %llu", size + 0ULL, file.size + 0ULL);
    as<Stream>(stream, __func__).bytes = world->pictures.photo(file.shot);
    // From here on the shutter is refused or ends the program, until the download is completed or
    // cancelled.
    file.transfer = File::Moving;
    return eds::ok;
}
uint32_t EdsDownloadComplete(EdsRef item) {
    ENTER;
    auto &file = as<File>(item, __func__);
    if (file.transfer != File::Moving) complain("the end of a download that didn't begin");
    file.transfer = File::Idle;
    return eds::ok;
}
uint32_t EdsDownloadCancel(EdsRef item) {
    ENTER;
    // Allowed in whatever state the file is, so a photo that was offered but never fetched can be
    // declined, which frees the shutter.
    as<File>(item, __func__).transfer = File::Idle;
    return eds::ok;
}
