#pragma once

#include "cameras/makers/sdk_host_driver.h"
#include "platform/ptp_cameras/ptp_ports.h"

// The USB ports without the cameras that their makers' own software drives. One that it can't drive is here like any
// other, and while it is open that software leaves all of its maker's cameras alone.
class PortsBesideHosts : public PtpPorts {
public:
    PortsBesideHosts(PtpPorts &ports, MakerClaims &claims) : ports_(ports), claims_(claims) {}

    void add(const SdkHostDriver &host); // before anybody asks for cameras

    void watch(std::function<void()> changed) override;
    std::vector<UsbDevice> cameras() override;
    bool areScripted() const override { return ports_.areScripted(); }
    std::unique_ptr<PtpPipe> open(const UsbDevice &device) const override;

private:
    PtpPorts &ports_;
    MakerClaims &claims_;
    std::vector<const SdkHostDriver *> hosts_;
    std::function<void()> changed_ = [] {};
    QObject context_; // a host may live longer
};
