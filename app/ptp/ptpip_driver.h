#pragma once

#include "ptp/mdns_camera_search.h"
#include "ptp/ptp_camera_driver.h"
#include "ptp/ptpip_transport.h"

// Cameras on the network that speak PTP/IP. Each is listed as it answers, and connected when somebody has chosen it.
// One that comes back at another address is known by its name, and has to be the same body.
class PtpIpDriver : public PtpCameraDriver {
    Q_OBJECT

public:
    // The body that the operator has chosen under this name on an earlier day. Empty: none.
    using ChosenBody = std::function<QString(const QString &name)>;

    PtpIpDriver();
    void setChosenBody(ChosenBody chosenBody) { chosenBody_ = std::move(chosenBody); }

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
        bool isHere = true;
    };
    void meet(const MdnsCameraAnswer &answer);
    void add(const MdnsCameraAnswer &answer, const QString &id, const QString &body);
    void endSearch();
    void tellStranger(const QString &deviceKey, const MdnsCameraAnswer &place, const QString &body);
    CameraList cameras() const;
    const Known *find(const QString &deviceKey) const;

    NativePtpWorker::Connect roadTo(const QString &deviceKey) override;
    void learn(const QString &deviceKey, const PtpDeviceInfo &info) override;
    bool isCanon(const QString &deviceKey) const override;

    const PtpIpGuest guest_;
    ChosenBody chosenBody_;
    std::vector<Known> known_; // for as long as the booth runs
    MdnsCameraSearch search_;
    QTimer searching_;
};
