/*
 * Turns the lists of cameras and printers into what a status tile shows: a device's name, two text
 * keys and whether it is ready. A camera is sought in two passes, a printer in one that leaves out
 * virtual ones.
 */
#include "console_screens/status_tile_model.h"

#include <algorithm>

namespace {

bool isThere(const CameraDescriptor &camera) { return camera.status != camera::Availability::disconnected; }

bool isProperCamera(const CameraDescriptor &camera) {
    if (camera.transport != camera::Transport::usb) return false;
    const QStringList makers = {"canon", "sony", "nikon", "fuji"};
    return std::any_of(makers.begin(), makers.end(),
                       [&](const QString &maker) { return camera.manufacturer.contains(maker, Qt::CaseInsensitive); });
}

} // namespace

StatusTileModel::State cameraState(const CameraList &cameras) {
    auto best = std::find_if(cameras.begin(), cameras.end(),
                             [](const auto &camera) { return isThere(camera) && isProperCamera(camera); });
    if (best == cameras.end()) best = std::find_if(cameras.begin(), cameras.end(), isThere);
    // An empty list ends here too, as does one where each camera is disconnected.
    if (best == cameras.end()) return {{}, "home_no_camera", "home_not_connected"};
    return {best->model.isEmpty() ? best->name : best->model, "home_camera", "home_connected", true};
}

StatusTileModel::State printerState(const PrinterList &list) {
    const QList<PrinterInfo> &printers = list.printers();
    const auto real = std::ranges::find_if(printers, [](const PrinterInfo &printer) { return !printer.isVirtual(); });
    const bool isThere = real != printers.end(), hasFailed = !list.problem().isEmpty();
    // A failed reading outranks what was found: with a printer in the list and a problem, the tile
    // keeps its name but says home_read_failed and isn't ready.
    const char *status = hasFailed ? "home_read_failed" : isThere ? "home_found" : "home_not_set_up";
    return {isThere ? real->name : QString(), "home_printer", status, isThere && !hasFailed};
}
