#pragma once

#include "platform/ptp_usb/ptp_usb_pipe.h"
#include "platform/usb_bus/usb_bus.h"

class QSocketNotifier;

// Where USB cameras are plugged in. This one has none. For the GUI thread; open() for any.
class PtpPorts {
public:
    virtual ~PtpPorts() = default;

    // For one listener, who hears that something came or left.
    virtual void watch(std::function<void()> /*changed*/) {}
    virtual std::vector<UsbDevice> cameras() { return {}; }
    virtual bool areScripted() const { return false; }

    // Throws as PtpUsbPipe does.
    virtual std::unique_ptr<PtpPipe> open(const UsbDevice &) const { throw std::runtime_error("相机已断开"); }
};

// The USB bus of this machine.
class UsbPtpPorts : public PtpPorts {
public:
    UsbPtpPorts();
    ~UsbPtpPorts() override;

    void watch(std::function<void()> changed) override;
    std::vector<UsbDevice> cameras() override;
    std::unique_ptr<PtpPipe> open(const UsbDevice &camera) const override;

private:
    std::unique_ptr<UsbBus> bus_; // null: the system tells nothing about its devices
    std::unique_ptr<QSocketNotifier> notifier_;
};
