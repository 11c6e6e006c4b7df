#include "camera_sdk_helper/card_files.h"

#include "camera_sdk_helper/bridge_state.h"

#include <algorithm>
#include <cstring>
#include <strings.h>

namespace {

std::string name_of(const EdsItemInfo &info) { return {info.name, strnlen(info.name, sizeof info.name)}; }

} // namespace

bool is_jpeg(const EdsItemInfo &file) {
    const std::string name = name_of(file);
    const auto ends_with = [&name](const std::string &end) {
        return name.size() > end.size() && strcasecmp(name.c_str() + name.size() - end.size(), end.c_str()) == 0;
    };
    return !file.is_folder && (ends_with(".JPG") || ends_with(".JPEG"));
}

bool is_plausible_size(uint64_t bytes) { return bytes >= 50'000 && bytes <= 300'000'000; }

CardFiles::Entry CardFiles::entry(const EdsItemInfo &info) {
    return {name_of(info), info.size, info.date_time, info.is_folder != 0};
}

// Cameras write new files behind the old ones. As long as the last one that we know stands in its place, those before
// it needn't be asked for, which takes seconds on a full card.
template <class Found>
bool CardFiles::walk(EdsRef folder, const std::string &path, int depth, const Found &found) const {
    const EdsApi &api = sdk();
    uint32_t count = 0;
    if (api.EdsGetChildCount(folder, &count) != 0) return true;
    const auto read = [&](size_t place, Reference &child, EdsItemInfo &info) {
        info = {};
        return make(child, api.EdsGetChildAtIndex, folder, int32_t(place)) == 0 &&
               (depth == 0 || api.EdsGetDirectoryItemInfo(child.get(), &info) == 0);
    };
    Reference child;
    EdsItemInfo info;
    static const std::vector<Entry> nothing;
    const auto at = folders_.find(path);
    const std::vector<Entry> &known = at == folders_.end() ? nothing : at->second;
    const bool in_place =
        known.empty() || (known.size() <= count && read(known.size() - 1, child, info) && entry(info) == known.back());
    bool all_in_place = in_place;
    for (size_t place = 0; place < count; ++place) {
        const bool is_known = in_place && place < known.size();
        if (is_known && !known[place].is_folder) continue;
        if (!read(place, child, info)) continue;
        const bool is_folder = depth == 0 || info.is_folder;
        if (is_folder && depth < 3)
            all_in_place &=
                walk(child.get(), path + "/" + (depth == 0 ? std::to_string(place) : name_of(info)), depth + 1, found);
        if (depth > 0 && !is_known && std::ranges::find(known, entry(info)) == known.end())
            found(path, std::move(child), info);
    }
    return all_in_place;
}

bool CardFiles::learn(EdsRef camera, std::chrono::milliseconds longest) {
    if (!sdk().EdsGetDirectoryItemInfo) return true;
    struct TimeIsUp {};
    const auto end = std::chrono::steady_clock::now() + longest;
    bool is_whole = true;
    std::vector<std::pair<std::string, Entry>> added;
    const auto add = [&](const std::string &path, const Reference &, const EdsItemInfo &info) {
        added.emplace_back(path, entry(info));
        if (std::chrono::steady_clock::now() > end) throw TimeIsUp();
    };
    try {
        if (!walk(camera, "", 0, add)) { // somebody has deleted photos
            folders_.clear();
            added.clear();
            walk(camera, "", 0, add);
        }
    } catch (const TimeIsUp &) {
        is_whole = false;
    }
    for (auto &[path, file] : added)
        folders_[path].push_back(std::move(file));
    return is_whole;
}

bool CardFiles::has(const EdsItemInfo &file) const {
    return std::ranges::any_of(folders_, [wanted = entry(file)](const auto &folder) {
        return std::ranges::find(folder.second, wanted) != folder.second.end();
    });
}

Reference CardFiles::newest_jpeg(EdsRef camera) const {
    Reference newest;
    if (!sdk().EdsGetDirectoryItemInfo) return newest;
    uint32_t date_time = 0;
    walk(camera, "", 0, [&](const std::string &, Reference file, const EdsItemInfo &info) {
        if (!is_jpeg(info) || !is_plausible_size(info.size) || (newest && info.date_time < date_time)) return;
        say("[CAP-FALLBACK] candidate=%s size=%llu dt=%u\n", name_of(info).c_str(), info.size + 0ULL, info.date_time);
        newest = std::move(file);
        date_time = info.date_time;
    });
    return newest;
}
