#pragma once

#include "base/single_flight.h"
#include "cameras/core/camera_driver.h"

// The camera drivers that the booth has, and one listing at a time for each. Drivers may join at any moment.
class CameraDriverRegistry : public QObject {
    Q_OBJECT

public:
    void add(CameraDriver &driver);
    const std::vector<CameraDriver *> &drivers() const { return drivers_; }
    CameraDriver *driverFor(const QString &deviceKey) const; // null: no driver knows such a camera

    // Ends by itself, with a problem when the driver takes longer than it may. Forced: the driver looks anew. A listing
    // that runs already is only waited for: it may have looked before the newest camera came.
    QCoro::Task<CameraList> listDriver(CameraDriver *driver, bool force = false);

signals:
    void driverAdded(CameraDriver *driver);

private:
    struct Listing {
        SingleFlight<CameraList> running;
        bool forced = false;
        int begun = 0;
    };

    std::vector<CameraDriver *> drivers_;
    std::map<CameraDriver *, Listing> listings_;
};
