#pragma once

#include "cameras/camera_driver_registry.h"
#include "cameras/ccapi_driver.h"
#include "cameras/makers/ports_beside_hosts.h"
#include "cameras/uvc_webcam_driver.h"
#include "ptp/icc_ptp_driver.h"
#include "ptp/native_ptp_driver.h"
#include "ptp/ptpip_driver.h"
#include "ptp/usb_watcher_client.h"

// The drivers of this platform, and what comes and goes on its USB bus. Without the watcher program the cameras are
// looked for twice a second.
class PlatformCameraDrivers : public QObject {
    Q_OBJECT

public:
    PlatformCameraDrivers(Channels &channels, CaptureDevices &webcams, PtpPorts &usb, CameraDriverRegistry &registry);

    void start();
    IccPtpDriver &tethered() { return tethered_; }
    NativePtpDriver &otherMakers() { return otherMakers_; }
    CanonCcapiDriver &wifi() { return wifi_; }
    PtpIpDriver &network() { return network_; }
    UvcWebcamDriver &webcams() { return webcams_; }

signals:
    void packageRefused(const QString &reason); // of a maker's camera software; for the operator

private:
    void addMakers();
    void onUsbEvent(UsbWatcherClient::UsbEvent event);
    QCoro::Task<> lookAtOnce();

    CameraDriverRegistry &registry_;
    IccPtpDriver tethered_;
    MakerClaims claims_;
    PortsBesideHosts usb_;
    NativePtpDriver otherMakers_;
    CanonCcapiDriver wifi_;
    PtpIpDriver network_;
    std::vector<std::unique_ptr<SdkHostDriver>> makers_; // whose software stands beside the booth
    UvcWebcamDriver webcams_;
    const bool watchesUsb_; // simulated cameras don't leave with a real one
    UsbWatcherClient watcher_;
    QTimer polling_;
};
