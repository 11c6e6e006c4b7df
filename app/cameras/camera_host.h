#pragma once

#include "cameras/camera_service.h"

// What a camera's actor drives the camera through. Every operation ends by itself.
class CameraHost : public QObject {
    Q_OBJECT

public:
    virtual QString kind() const = 0; // the driver's id

    virtual QCoro::Task<> open() = 0;
    virtual QCoro::Task<> close() = 0;
    virtual QCoro::Task<> rebuild() = 0; // after a failure: leaves nothing of the old connection
    virtual QCoro::Task<> prepare(CommandContext context) = 0;
    virtual std::unique_ptr<LiveFrames> startPreview() = 0;
    virtual QCoro::Task<> stopPreview() = 0;
    virtual QCoro::Task<QByteArray> capture(CommandContext context) = 0;
    virtual bool isPresent() const = 0;
    virtual bool keepsLeaseAcrossSoftRecovery() const { return false; }

signals:
    void lost(const CameraError &error);
    void found(); // the lost one is back
};

// Drives a camera through CameraService: by its driver, or by the runner if it has none.
class ServiceCameraHost : public CameraHost {
    Q_OBJECT

public:
    ServiceCameraHost(QString deviceKey, CameraService &service);

    QString kind() const override;
    QCoro::Task<> open() override;
    QCoro::Task<> close() override;
    QCoro::Task<> rebuild() override { co_return; } // the driver keeps no process that could be built anew
    QCoro::Task<> prepare(CommandContext context) override;
    std::unique_ptr<LiveFrames> startPreview() override;
    QCoro::Task<> stopPreview() override;
    QCoro::Task<QByteArray> capture(CommandContext context) override;
    bool isPresent() const override;

private:
    CameraDriver *driver() const { return service_.driverFor(deviceKey_); }
    QCoro::Task<> startRunnerPreview(QPointer<LiveFrames> listener);

    const QString deviceKey_;
    CameraService &service_;
    bool wasPresent_ = false;
};
