#pragma once

#include "cameras/core/camera_driver.h"

// Stands in for a camera where the operator tries the booth's other machines without one. It is in no device list, so
// nobody gets it without asking for its key.
class MockCameraDriver : public CameraDriver {
    Q_OBJECT

public:
    static constexpr const char *deviceKey = "mock-camera-0";

    QString id() const override { return "mock"; }
    QString displayName() const override { return "Mock"; }
    bool serves(const QString &key) const override { return key == deviceKey; }

    QCoro::Task<CameraList> listDevices() override { co_return CameraList(); }
    QCoro::Task<CameraList> discover() override { co_return CameraList(); }
    QCoro::Task<> connectCamera(QString) override { co_return; }
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) override;
    QCoro::Task<QByteArray> capture(QString deviceKey, ShotWish wish) override; // a painted photo with its number

private:
    int photos_ = 0;
};
