#include "cameras/camera_driver_registry.h"

#include <QDebug>
#include <algorithm>

void CameraDriverRegistry::add(CameraDriver &driver) {
    drivers_.push_back(&driver);
    qInfo().noquote() << "[CameraDriverRegistry] ✅ 已注册" << driver.id() + " (" + driver.displayName() + ")";
    emit driverAdded(&driver);
}

CameraDriver *CameraDriverRegistry::driverFor(const QString &deviceKey) const {
    const QString prefix = deviceKey.contains(':') ? deviceKey.section(':', 0, 0) : QString();
    const auto found =
        std::find_if(drivers_.begin(), drivers_.end(), [&](auto *driver) { return driver->keyPrefix() == prefix; });
    return found == drivers_.end() ? nullptr : *found;
}

QCoro::Task<CameraList> CameraDriverRegistry::listDriver(CameraDriver *driver, bool force) {
    Listing &listing = listings_[driver];
    while (force && listing.running.isRunning() && !listing.forced) {
        auto settling = listing.running.settled();
        co_await settling;
    }
    if (!listing.running.isRunning()) listing.forced = force;
    auto cameras = listing.running.run([driver, force] { return force ? driver->discover() : driver->listDevices(); });
    co_return co_await cameras;
}

QCoro::Task<CameraList> CameraDriverRegistry::listAll() {
    auto all = listingAll_.run([this] { return listAllNow(); });
    co_return co_await all;
}

QCoro::Task<CameraList> CameraDriverRegistry::listAllNow() {
    std::vector<std::pair<CameraDriver *, async::Shared<CameraList>>> listings;
    for (CameraDriver *driver : drivers_)
        listings.emplace_back(driver, async::Shared<CameraList>(listDriver(driver)));
    std::stable_partition(listings.begin(), listings.end(),
                          [](const auto &listing) { return listing.first->id() != "webcam"; });
    CameraList cameras;
    for (const auto &[driver, listing] : listings) {
        QFuture<CameraList> result = listing.future();
        try {
            const CameraList found = co_await result;
            cameras.insert(cameras.end(), found.begin(), found.end());
        } catch (const std::exception &error) {
            qWarning().noquote() << "[CameraDriverRegistry] ⚠️" << driver->id()
                                 << "listDevices 失败:" << error.what();
        }
    }
    co_return std::move(cameras);
}
