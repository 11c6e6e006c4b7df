/*
 * Matches the bodies on the bus to the host's cameras by the ends of their names.
 */
#include "cameras/makers/hosted_bodies.h"

#include <algorithm>

// "NIKON DSC Z 6_2" on the bus is a "Z6_2" for the host.
static QString plain(QString name) {
    // Both sides lose their separators: "NIKON DSC Z 6_2" becomes "nikondscz62", which ends with
    // "z62".
    name.removeIf([](QChar letter) { return !letter.isLetterOrNumber(); });
    return name.toLower();
}

std::vector<UsbDevice> hostedBodies(const CameraList &cameras, const std::vector<UsbDevice> &bodies) {
    if (cameras.empty()) return {};
    std::vector<UsbDevice> named;
    std::ranges::copy_if(bodies, std::back_inserter(named), [&](const UsbDevice &body) {
        const QString name = plain(QString::fromStdString(body.name));
        return std::ranges::any_of(cameras, [&](const auto &camera) { return name.endsWith(plain(camera.model)); });
    });
    return named.size() == cameras.size() ? named : bodies;
}
