#pragma once

#include "ptp/mdns_camera_search.h"
#include "ptp/ptp_camera_driver.h"
#include "ptp/ptpip_transport.h"

// Cameras on the network that speak PTP/IP. Each is listed as it answers, and connected when somebody has chosen it.
// One that comes back at another address is known by its name, and has to be the same body.
class PtpIpDriver : public PtpCameraDriver {
    Q_OBJECT

public:
    PtpIpDriver();

    QString id() const override { return "ptpip"; }
    QString displayName() const override { return "PTP/IP (WiFi)"; }

    void start(); // looks for them from now on
    QCoro::Task<CameraList> listDevices() override { co_return cameras(); }
    QCoro::Task<CameraList> discover() override;

private:
    struct Known {
        CameraDescriptor camera;
        MdnsCameraAnswer place;
        int missed = 0; // searches without an answer
    };
    void meet(const MdnsCameraAnswer &answer);
    void endSearch();
    void learnBody(const QString &deviceKey, const QString &body);
    CameraList cameras() const;
    NativePtpWorker::Connect roadTo(const QString &deviceKey) override;

    const PtpIpGuest guest_;
    std::vector<Known> known_;
    MdnsCameraSearch search_;
    QTimer searching_;
};
