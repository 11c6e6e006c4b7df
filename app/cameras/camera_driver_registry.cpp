/*
 * Keeps the camera drivers, finds the first registered one that serves a device key, and lets
 * simultaneous requests for a driver's camera list share one listing.
 */
#include "cameras/camera_driver_registry.h"

#include <QDebug>
#include <algorithm>

void CameraDriverRegistry::add(CameraDriver &driver) {
    // Only the pointer is kept, so the driver must outlive its registration.
    drivers_.push_back(&driver);
    qInfo().noquote() << "[CameraDriverRegistry] ✅ 已注册" << driver.id() + " (" + driver.displayName() + ")";
    emit driverAdded(&driver);
}

CameraDriver *CameraDriverRegistry::driverFor(const QString &deviceKey) const {
    const auto found =
        std::find_if(drivers_.begin(), drivers_.end(), [&](auto *driver) { return driver->serves(deviceKey); });
    return found == drivers_.end() ? nullptr : *found;
}

QCoro::Task<CameraList> CameraDriverRegistry::listDriver(CameraDriver *driver, bool force) {
    Listing &listing = listings_[driver];
    const int before = listing.begun;
    // A listing begun before this call may miss recent changes, so it is waited out. If number 4
    // was running, a later caller may share number 5, unless it wants a forced listing and 5 is
    // not one.
    while (listing.running.isRunning() && (listing.begun == before || (force && !listing.forced))) {
        auto settling = listing.running.settled();
        co_await settling;
    }
    if (!listing.running.isRunning()) {
        listing.forced = force;
        ++listing.begun;
    }
    auto cameras = listing.running.run([driver, force] {
        auto answer = force ? driver->discover() : driver->listDevices();
        return async::withTimeout(std::move(answer), driver->timeouts().listing);
    });
    co_return co_await cameras;
}
