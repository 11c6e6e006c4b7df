#pragma once

#include "cameras/camera_driver_registry.h"
#include "cameras/core/live_frame_cache.h"
#include "cameras/driver_preview.h"

// All cameras of the booth in one list, and the live picture of each. Commands go through CameraHub.
class CameraService : public QObject {
    Q_OBJECT

public:
    // `isRetouching`: photos are being worked on, so live pictures take a step back.
    CameraService(
        CameraDriverRegistry &registry, QString photoFolder, std::function<bool()> isRetouching = [] { return false; });

    // The list. What a driver answers is in it at once, however long the others take.
    const CameraList &devices() const { return merged_; }
    QCoro::Task<CameraList> listDevices();  // when all drivers have answered
    QCoro::Task<> forceRefreshAllCameras(); // the same, and every driver looks anew
    CameraDriver *driverFor(const QString &deviceKey) const { return registry_.driverFor(deviceKey); }
    CameraDriverRegistry &registry() { return registry_; }

    // Live pictures
    LiveFrameCache &frames() { return cache_; }
    void setLiveRetouch(LiveRetouch retouch) { liveRetouch_ = std::move(retouch); } // of those that open later
    DriverPreview &previewSession(const QString &deviceKey, CameraDriver &driver);
    void endPreview(const QString &deviceKey); // also the stream that waits for the next page
    void suspendPreviewDecoding();
    void resumePreviewDecoding();

    // While photos are taken no frames are expected.
    void shotBegins() { ++shots_; }
    void shotEnds() { --shots_; }
    bool isShooting() const { return shots_ > 0; }

    QCoro::Task<QString> saveToLocal(QByteArray photo); // of no event: its new path

signals:
    void devicesChanged(const CameraList &cameras);

private:
    void watchDriver(CameraDriver *driver);
    QCoro::Task<> askAll(bool force);
    QCoro::Task<> ask(CameraDriver *driver, bool force = false);
    void setList(CameraDriver *driver, const CameraList &cameras);
    void publish();

    CameraDriverRegistry &registry_;
    const QString photoFolder_;
    const std::function<bool()> isRetouching_;
    std::optional<LiveRetouch> liveRetouch_;

    std::map<CameraDriver *, CameraList> lists_;
    CameraList merged_;
    std::map<CameraDriver *, int> news_; // counts what a driver told by itself: an older answer gives way
    SingleFlight<void> listing_, refreshing_;

    int shots_ = 0;
    qint64 lastPhotoName_ = 0;

    LiveFrameCache cache_;
    std::map<QString, std::unique_ptr<DriverPreview>> previews_;
};
