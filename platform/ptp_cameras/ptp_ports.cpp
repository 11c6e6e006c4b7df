/*
 * Lists the PTP cameras on the USB bus, reports changes there and opens a pipe to one of them. If
 * the bus can't be reached, a warning is logged, the list stays empty and watch() never calls
 * back.
 */
#include "platform/ptp_cameras/ptp_ports.h"

#include <QDebug>
#include <QSocketNotifier>

UsbPtpPorts::UsbPtpPorts() {
    try {
        bus_ = std::make_unique<UsbBus>();
    } catch (const std::exception &error) {
        qWarning("[ptp_cameras] %s", error.what());
    }
}

UsbPtpPorts::~UsbPtpPorts() = default;

void UsbPtpPorts::watch(std::function<void()> changed) {
    if (!bus_) return;
    notifier_ = std::make_unique<QSocketNotifier>(bus_->fileDescriptor(), QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, notifier_.get(),
                     [this, changed = std::move(changed)] {
                         // One wake-up may stand for several changes. All are taken before the
                         // listener is told once; unread ones would wake the notifier again.
                         while (bus_->nextChange()) {
                         }
                         changed();
                     });
}

std::vector<UsbDevice> UsbPtpPorts::cameras() {
    if (!bus_) return {};
    std::vector<UsbDevice> devices = bus_->devices();
    std::erase_if(devices, [](const UsbDevice &device) { return !isPtpCamera(device); });
    return devices;
}

std::unique_ptr<PtpPipe> UsbPtpPorts::open(const UsbDevice &camera) const {
    return std::make_unique<PtpUsbPipe>(camera.busNumber, camera.deviceAddress);
}
