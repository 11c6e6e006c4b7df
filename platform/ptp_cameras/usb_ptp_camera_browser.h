#pragma once

#include "platform/ptp_cameras/ptp_camera_browser.h"

#include <map>
#include <string>

class QSocketNotifier;
class UsbBus;
class UsbPtpCamera;
struct UsbDevice;

// The Canon cameras on this machine's USB bus.
class UsbPtpCameraBrowser : public PtpCameraBrowser {
public:
    UsbPtpCameraBrowser();
    ~UsbPtpCameraBrowser() override;

    void start(Events events) override;
    void stop() override;
    std::vector<PtpCamera> devices() const override;
    bool isIdentifying() const override;

private:
    struct Attached {
        std::shared_ptr<UsbPtpCamera> camera;
        bool identified = false;
    };
    void attach(const UsbDevice &device);
    void identified(const std::string &path, const std::shared_ptr<UsbPtpCamera> &camera);
    void detach(const std::string &path);
    void readChanges();
    void reportEnumerated();

    Events events_;
    std::map<std::string, Attached> attached_; // by the device's path
    bool enumerated_ = false;
    std::unique_ptr<UsbBus> bus_;
    std::unique_ptr<QSocketNotifier> notifier_;
    std::shared_ptr<bool> alive_; // what still comes from a camera's thread finds nobody once this is gone
};
