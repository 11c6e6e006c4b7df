#pragma once

#include "platform/capture_devices/camera_feed.h"

#include <map>

// The webcams of this machine. The runner's program makes one and hands it to everybody who uses webcams.
class CaptureDevices : public QObject {
    Q_OBJECT

public:
    enum Permission { NotDetermined, Restricted, Denied, Authorized };

    virtual std::vector<CaptureDevice> cameras() const = 0;
    virtual Permission permission() const = 0;
    virtual bool areSimulated() const { return false; }

    // The same feed for everybody who holds it. Throws when the device is gone.
    std::shared_ptr<CameraFeed> open(const QString &uniqueId);

signals:
    void attached(const QString &uniqueId);
    void detached(const QString &uniqueId);

protected:
    virtual std::shared_ptr<CameraFeed> makeFeed(const CaptureDevice &device) = 0;

private:
    std::map<QString, std::weak_ptr<CameraFeed>> feeds_;
};

// What is plugged in.
std::unique_ptr<CaptureDevices> systemCaptureDevices();
