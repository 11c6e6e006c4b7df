/*
 * Joins the lists of several drivers into one. Serial numbers that repeat within one list are
 * blanked first, then all entries are stably sorted by the prefix of their id, so that the first
 * entry met for an id or a body is the one that stays. Canon roads also push out lesser ones by
 * prefix alone, even where no serial number ties the entries together.
 */
#include "cameras/merge_devices.h"

#include <QSet>
#include <algorithm>

namespace {

int priority(const CameraDescriptor &camera) {
    static const std::pair<const char *, int> priorities[] = {{"canon_daemon:", 0}, {"canon:", 1}, {"iccptp:", 1},
                                                              {"native_ptp:", 2},   {"uvc:", 4},   {"webcam:", 4},
                                                              {"usb_ptp:", 3}};
    for (const auto &[prefix, value] : priorities)
        if (camera.id.startsWith(QLatin1String(prefix))) return value;
    // An unknown prefix ranks with native_ptp, ahead of usb_ptp and the webcams.
    return 2;
}

// No driver lists a camera twice: where two share a serial number, it tells nothing.
void forgetSharedBodies(CameraList &cameras) {
    QHash<QString, int> count;
    for (const auto &camera : cameras)
        ++count[camera.body];
    for (auto &camera : cameras)
        if (count[camera.body] > 1) camera.body.clear();
}

} // namespace

CameraList mergeDevices(std::vector<CameraList> lists) {
    CameraList all;
    for (CameraList &list : lists) {
        forgetSharedBodies(list);
        std::ranges::copy(list, std::back_inserter(all));
    }
    std::ranges::stable_sort(all, {}, priority);
    const auto has = [&](const char *prefix) {
        return std::ranges::any_of(all,
                                   [&](const auto &camera) { return camera.id.startsWith(QLatin1String(prefix)); });
    };
    const bool daemon = has("canon_daemon:"), canon = daemon || has("canon:");

    CameraList merged;
    QSet<QString> seen;
    for (const auto &camera : all) {
        // With a canon entry present, native_ptp entries go whatever body they name.
        if (canon && camera.id.startsWith("native_ptp:")) continue;
        if (daemon && camera.id.startsWith("canon:")) continue;
        // An empty body matches nothing, so cameras without a serial number are told apart by id
        // alone.
        if (seen.contains("id " + camera.id) || (!camera.body.isEmpty() && seen.contains("body " + camera.body)))
            continue;
        seen << "id " + camera.id << "body " + camera.body;
        merged.push_back(camera);
    }
    return merged;
}
