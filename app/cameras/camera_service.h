#pragma once

#include "cameras/camera_driver_registry.h"
#include "cameras/core/camera_op_log.h"
#include "cameras/core/live_frame_cache.h"
#include "cameras/merge_devices.h"
#include "platform/channel/channels.h"
#include "ptp/driver_preview.h"

// All cameras of the booth in one list, the live picture of each, and the operations on them. Cameras with a driver are
// served by it, all others by the runner. CameraHub puts the operations of each camera in order.
class CameraService : public QObject {
    Q_OBJECT

public:
    // `isRetouching`: photos are being worked on, so live pictures take a step back.
    CameraService(
        Channels &channels, CameraDriverRegistry &registry, QString photoFolder,
        std::function<bool()> isRetouching = [] { return false; });

    void initialise(); // once; later calls change nothing

    // The list
    const CameraList &devices() const { return merged_; }
    QCoro::Task<CameraList> listDevices();
    QCoro::Task<> forceRefreshAllCameras(); // every driver looks anew
    CameraDriver *driverFor(const QString &deviceKey) const { return registry_.driverFor(deviceKey); }
    CameraDriverRegistry &registry() { return registry_; }

    // What happens
    camera::ServiceStage stage() const { return stage_; }
    const std::optional<CameraEventError> &lastError() const { return lastError_; }
    const std::optional<CameraDescriptor> &currentDevice() const { return current_; } // of the runner's own cameras
    bool isShooting() const;
    bool isCameraWarm() const; // some camera sends pictures already

    // Live pictures
    LiveFrameCache &frames() { return cache_; }
    void setLiveRetouch(LiveRetouch retouch) { liveRetouch_ = std::move(retouch); } // of those that open later
    DriverPreview &previewSession(const QString &deviceKey, CameraDriver &driver);
    void endPreview(const QString &deviceKey); // also the stream that waits for the next page
    void suspendPreviewDecoding();
    void resumePreviewDecoding();
    void countCompatCall(const QString &operation);

    // Operations. Those without a device key mean the runner's current camera.
    QCoro::Task<bool> connectCamera(QString deviceKey);
    QCoro::Task<bool> startPreview();
    QCoro::Task<> stopPreview();
    QCoro::Task<> disconnectCamera();
    QCoro::Task<> prepareForCapture(QString deviceKey, QString requestId = {}); // never fails
    QCoro::Task<> cancelPreFocus(QString deviceKey);                            // nor does this

    // The photo as JPEG. Refused while the camera still works on the one before, even if that was given up.
    QCoro::Task<QByteArray> takePicture(QString deviceKey, QString requestId = {});
    QCoro::Task<QString> saveToLocal(QByteArray photo); // its new path
    void setCaptureLimit(std::chrono::milliseconds limit) { captureLimit_ = limit; }

signals:
    void stageChanged(camera::ServiceStage stage);
    void devicesChanged(const CameraList &cameras);
    void previewChanged(bool running);

private:
    // The list
    QCoro::Task<CameraList> listNow();
    QCoro::Task<> forceRefreshNow();
    QCoro::Task<> refreshDriver(CameraDriver *driver);
    void watchDriver(CameraDriver *driver);
    void applyDriverList(CameraDriver *driver, const CameraList &cameras);
    void publish();

    // The runner's events
    QCoro::Task<> readState();
    void onEvent(const QVariantMap &event);
    void setStage(camera::ServiceStage stage, const std::optional<CameraEventError> &error = {});

    OpLogContext logContext(const QString &command, const QString &deviceKey, const QString &requestId = {}) const;
    QString currentKey() const { return current_ ? current_->id : QString(); }
    QCoro::Task<QVariantMap> callRunner(QString method, QVariantMap arguments = {});
    QCoro::Task<QString> capturePhoto(); // the runner's file; empty: none
    QCoro::Task<QByteArray> shootWithRunner(QString deviceKey);
    QCoro::Task<QByteArray> shootWithDriver(CameraDriver *driver, QString deviceKey);

    Channels &channels_;
    CameraDriverRegistry &registry_;
    const QString photoFolder_;
    const std::function<bool()> isRetouching_;
    std::optional<LiveRetouch> liveRetouch_;
    bool initialised_ = false;

    CameraList merged_, fromRunner_, fromDrivers_;
    std::map<CameraDriver *, int> news_; // counts what a driver told by itself: an older listing gives way
    SingleFlight<CameraList> listing_;
    SingleFlight<void> refreshing_;

    camera::ServiceStage stage_ = camera::ServiceStage::idle;
    std::optional<CameraEventError> lastError_;
    std::optional<CameraDescriptor> current_;
    QHash<QString, int> compatCalls_;

    std::chrono::milliseconds captureLimit_ = std::chrono::seconds(40);
    std::map<QString, SingleFlight<QByteArray>> shots_; // by device key; one may outlast its limit
    bool runnerShoots_ = false;
    qint64 lastPhotoName_ = 0;

    LiveFrameCache cache_;
    std::map<QString, std::unique_ptr<DriverPreview>> previews_;
};
