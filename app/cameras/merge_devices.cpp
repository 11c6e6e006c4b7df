#include "cameras/merge_devices.h"

#include <QSet>
#include <algorithm>

namespace {

int priority(const CameraDescriptor &camera) {
    static const std::pair<const char *, int> priorities[] = {{"canon_daemon:", 0}, {"canon:", 1}, {"iccptp:", 1},
                                                              {"native_ptp:", 2},   {"uvc:", 4},   {"usb_ptp:", 3}};
    for (const auto &[prefix, value] : priorities)
        if (camera.id.startsWith(QLatin1String(prefix))) return value;
    return 2;
}

} // namespace

CameraList mergeDevices(CameraList fromDrivers, const CameraList &fromRunner) {
    std::stable_sort(fromDrivers.begin(), fromDrivers.end(),
                     [](const auto &one, const auto &other) { return priority(one) < priority(other); });
    const auto has = [&](const char *prefix) {
        return std::any_of(fromDrivers.begin(), fromDrivers.end(),
                           [&](const auto &camera) { return camera.id.startsWith(QLatin1String(prefix)); });
    };
    const bool daemon = has("canon_daemon:"), canon = daemon || has("canon:");

    CameraList merged;
    QSet<QString> seen;
    const auto keep = [&](const CameraDescriptor &camera) {
        const QString hardware = camera.uniqueId.trimmed().toLower();
        if (seen.contains("id " + camera.id) || (!hardware.isEmpty() && seen.contains("hardware " + hardware))) return;
        seen << "id " + camera.id << "hardware " + hardware;
        merged.push_back(camera);
    };
    for (const auto &camera : fromDrivers) {
        if (canon && camera.id.startsWith("native_ptp:")) continue;
        if (daemon && camera.id.startsWith("canon:")) continue;
        keep(camera);
    }
    for (const auto &camera : fromRunner)
        keep(camera);
    return merged;
}
