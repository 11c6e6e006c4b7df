/*
 * Finds the connected cameras, sorts out double and silent entries and rebuilds the table of
 * sessions to match. Each listing runs from the enumeration through the comparison and the probe
 * to renew_sessions, which carries open sessions over and closes those whose camera is gone. The
 * table and the returned list keep the same order, so a position means the same camera in both.
 * The exported functions turn the list into plain C memory and release it again.
 */
#include "camera_sdk_helper/bridge_listing.h"

#include <algorithm>
#include <cstring>

namespace {

struct Candidate {
    Reference camera;
    ListedCamera told;
};

// "" when the camera doesn't answer.
std::string description_of(EdsRef camera, uint32_t *code = nullptr) {
    EdsDeviceInfo info{};
    const uint32_t result = sdk().EdsGetDeviceInfo(camera, &info);
    if (code) *code = result;
    // The text may fill the whole field without a final zero, so its length is limited to the
    // field.
    return result ? "" : std::string(info.description, strnlen(info.description, sizeof info.description));
}

std::string firmware_of(EdsRef camera) {
    uint32_t words[4] = {};
    std::string text;
    if (sdk().EdsGetPropertyData(camera, eds::firmware, 0, sizeof words, words) != 0) return text;
    for (const uint32_t word : words) {
        if (word == 0) break;
        text += char(word & 0xFF);
    }
    return text;
}

ListedCamera ask(EdsRef camera) {
    ListedCamera told;
    told.serial = text_property(camera, eds::serial_text);
    told.port = text_property(camera, eds::port_text);
    // A camera that gives no description gets a general name for now; answers() asks it again
    // before it is listed.
    told.model = description_of(camera).substr(0, 63);
    if (told.model.empty()) told.model = "Canon EOS";
    uint8_t level = 0;
    if (sdk().EdsGetPropertyData(camera, eds::battery_level, 0, sizeof level, &level) == 0) told.battery_level = level;
    told.firmware = firmware_of(camera);
    return told;
}

SessionState *open_session_of(EdsRef camera) {
    for (SessionState &session : bridge().sessions)
        if (session.session_open && session.camera.get() == camera) return &session;
    return nullptr;
}

bool answers(EdsRef camera) {
    // An open session is proof enough, and its camera isn't asked again.
    if (open_session_of(camera)) return true;
    uint32_t code = 0;
    bool described = !description_of(camera, &code).empty();
    // Only a busy camera gets a second chance, after 200 ms. An empty description counts as no
    // answer, even where the call itself succeeded.
    if (code == eds::device_busy) {
        edsdk_dispatch::pause(200ms);
        described = !description_of(camera, &code).empty();
    }
    if (!described) say("[RACE] ❌ probe GetDeviceInfo 失败 0x%X → 删除\n", code);
    return described;
}

std::vector<Candidate> enumerate() {
    std::vector<Candidate> found;
    // The second attempt takes place only if the first found nothing. What is returned is never
    // empty, since that case throws.
    for (int attempt = 0; attempt < 2 && found.empty(); ++attempt) {
        if (attempt > 0) edsdk_dispatch::pause(50ms);
        Reference list;
        uint32_t count = 0;
        uint32_t code = make(list, sdk().EdsGetCameraList);
        if (code == 0) code = sdk().EdsGetChildCount(list.get(), &count);
        say("[RACE]#%d GetCameraList=0x%X count=%u\n", attempt, code, count);
        for (uint32_t index = 0; index < count; ++index) {
            Reference camera;
            // An entry that can't be fetched is left out and doesn't spoil the others.
            if (make(camera, sdk().EdsGetChildAtIndex, list.get(), int32_t(index)) != 0) continue;
            ListedCamera told = ask(camera.get());
            found.push_back({std::move(camera), std::move(told)});
        }
    }
    if (found.empty()) throw Failure{-1, "2 次尝试均未检测到相机（可能相机未开机或在回放模式）"};
    return found;
}

void renew_sessions(std::vector<Candidate> cameras) {
    std::vector<SessionState> renewed;
    for (Candidate &camera : cameras) {
        if (SessionState *open = open_session_of(camera.camera.get())) {
            renewed.push_back(std::move(*open));
            // Marks the old entry as moved. The loop below closes what is still marked open in the
            // old table, and without this it would also close sessions that have just been carried
            // over.
            open->session_open = false;
            continue;
        }
        // A camera without an open session gets a fresh entry, which is not opened here.
        SessionState &session = renewed.emplace_back();
        session.camera = std::move(camera.camera);
        session.serial = std::move(camera.told.serial);
        session.port = std::move(camera.told.port);
    }
    for (SessionState &gone : bridge().sessions)
        if (gone.session_open) {
            say("[RACE] 🪦 ref=%p 已拔 → 安全关闭\n", static_cast<void *>(gone.camera.get()));
            gone.close();
        }
    bridge().sessions = std::move(renewed);
}

// An empty text becomes nullptr. The others come from strdup, so they have to be released with
// free.
char *copy(const std::string &text) { return text.empty() ? nullptr : strdup(text.c_str()); }

} // namespace

std::string text_property(EdsRef camera, uint32_t property) {
    uint32_t type = 0, size = 0;
    // Zeros fill the buffer, and one byte more than the largest accepted size keeps the text
    // terminated even if the SDK writes all 256.
    char text[257] = "";
    if (!sdk().EdsGetPropertySize || sdk().EdsGetPropertySize(camera, property, 0, &type, &size) != 0) return "";
    if (size < 3 || size > 256 || sdk().EdsGetPropertyData(camera, property, 0, size, text) != 0) return "";
    return text;
}

// Gives one flag for each camera, in the order of the input. Two passes follow each other, and an
// entry dropped in the first takes no part in the second.
std::vector<bool> without_duplicates(const std::vector<ListedCamera> &cameras) {
    std::vector<bool> kept(cameras.size(), true);
    // Empty texts are never equal; otherwise all cameras without a serial number would count as
    // one.
    const auto equal = [](const std::string &one, const std::string &other) { return !one.empty() && one == other; };
    const auto compare = [&](auto drop) {
        // kept[first] is checked anew at each step, because drop may strike out the first of the
        // pair as well as the later one.
        for (size_t first = 0; first < cameras.size(); ++first)
            for (size_t later = first + 1; later < cameras.size() && kept[first]; ++later)
                if (kept[later]) drop(first, later);
    };
    compare([&](size_t first, size_t later) {
        if (equal(cameras[first].serial, cameras[later].serial) || equal(cameras[first].port, cameras[later].port))
            kept[later] = false;
    });
    // Of one model, an entry without a serial number is what an earlier plugging left behind.
    compare([&](size_t first, size_t later) {
        const ListedCamera &one = cameras[first], &other = cameras[later];
        if (one.model != other.model || (!one.serial.empty() && !other.serial.empty())) return;
        // With serial numbers "12" and "", the second entry goes. If neither has one, the first
        // goes and the later stays. The ports play no part here.
        kept[one.serial.empty() ? first : later] = false;
    });
    return kept;
}

std::vector<ListedCamera> list_cameras() {
    for (SessionState &session : bridge().sessions)
        if (!session.session_open) session.camera.reset();
    std::vector<Candidate> found = enumerate();
    std::vector<ListedCamera> told;
    for (const Candidate &candidate : found)
        told.push_back(candidate.told);
    const std::vector<bool> real = without_duplicates(told);

    std::vector<Candidate> kept;
    told.clear();
    // Duplicates are ruled out first, so no time is lost on probing them.
    for (size_t i = 0; i < found.size(); ++i)
        if (real[i] && answers(found[i].camera.get())) {
            // The description is copied, as renew_sessions later moves the serial number and port
            // out of the candidate.
            told.push_back(found[i].told);
            kept.push_back(std::move(found[i]));
        }
    say("[RACE] 📋 最终 %zu 台相机可用（原始枚举 %zu）\n", kept.size(), found.size());
    renew_sessions(std::move(kept));
    return told;
}

int32_t bridge_list_cameras(CameraInfoFFI **cameras, int32_t *count) {
    *cameras = nullptr;
    *count = 0;
    // The results are emptied beforehand, so after a failure in the listing the caller holds no
    // stale pointer or count.
    set_error("");
    return guarded([=] {
        if (!bridge().initialized) throw not_initialized;
        if (!canon_device_present()) throw Failure{0, "USB: Canon 设备未在线"};
        const auto listed = on_sdk_thread(2500ms, {0, "bridge_list_cameras: 获取 SDK 锁超时（2.5s），返回空列表"}, [] {
            static int empty_lists = 0;
            if (!bridge().initialized) throw not_initialized;
            // The count is taken out before the listing, so a list with cameras, or a failure
            // thrown on the way, ends the series.
            const int before = std::exchange(empty_lists, 0);
            std::vector<ListedCamera> found = list_cameras();
            if (!found.empty()) return found;
            empty_lists = before + 1;
            say("[RACE] ⚠️ 设备在线但 count=0 (连续第 %d 次)\n", empty_lists);
            // After two empty lists in a row the third one resets the SDK and lists once more. The
            // count then begins again at 0, so the next reset needs three further empty lists.
            if (empty_lists < 3) return found;
            empty_lists = 0;
            soft_reset();
            edsdk_dispatch::pause(80ms);
            return list_cameras();
        });
        // No camera is no error here: the caller keeps nullptr and a count of 0.
        if (listed.empty()) return;
        *cameras = static_cast<CameraInfoFFI *>(std::calloc(listed.size(), sizeof(CameraInfoFFI)));
        if (!*cameras) throw std::bad_alloc();
        for (const ListedCamera &camera : listed) {
            (*cameras)[*count] = {
                *count, 0, camera.battery_level, copy(camera.model), copy(camera.serial), copy(camera.firmware),
                -1,     -1};
            // Grows with each finished entry and also provides the index stored in it.
            ++*count;
        }
    });
}

// Takes the array and the count exactly as bridge_list_cameras handed them out. Texts that were
// empty are nullptr, which free ignores.
void bridge_free_cameras(CameraInfoFFI *cameras, int32_t count) {
    if (!cameras) return;
    for (int32_t i = 0; i < count; ++i)
        for (char *text : {cameras[i].model, cameras[i].serial, cameras[i].firmware})
            std::free(text);
    std::free(cameras);
}
