#pragma once

#include "platform/capture_devices/capture_devices.h"

// Webcams that only exist in this program: 1280×853 at 25 pictures a second as JPEG, like a real one's, each picture
// with its number. For tests, and for people who ask for them at the program's start.
class SimulatedCaptureDevices : public CaptureDevices {
    Q_OBJECT

public:
    // What they see at a moment, as JPEG.
    using Scene = std::function<QByteArray(std::chrono::steady_clock::time_point)>;

    // Photos come from the folder in turn; without one they are painted. So are live pictures without a scene.
    explicit SimulatedCaptureDevices(QString photoFolder = {}, Scene scene = {});

    std::vector<CaptureDevice> cameras() const override { return devices_; }
    Permission permission() const override { return permission_; }
    bool areSimulated() const override { return true; }

    // What can happen to a webcam.
    void plug(const CaptureDevice &device);
    void unplug(const QString &uniqueId);
    void setPermission(Permission permission) { permission_ = permission; }
    void setHeldByAnother(bool held) { *held_ = held; } // another program uses all of them
    void setSilent(bool silent) { *silent_ = silent; }  // they open, but no picture and no photo comes

    static CaptureDevice firstDevice();

protected:
    std::shared_ptr<CameraFeed> makeFeed(const CaptureDevice &device) override;

private:
    using Flag = std::shared_ptr<std::atomic<bool>>;

    const QString photoFolder_;
    const Scene scene_;
    std::vector<CaptureDevice> devices_;
    Permission permission_ = Authorized;
    Flag held_ = std::make_shared<std::atomic<bool>>(false), silent_ = std::make_shared<std::atomic<bool>>(false);
};
