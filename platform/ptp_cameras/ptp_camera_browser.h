#pragma once

#include "platform/ptp_cameras/ptp_camera_device.h"

#include <vector>

// Finds cameras. Everything happens on the GUI thread.
class PtpCameraBrowser {
public:
    struct Events {
        std::function<void(const PtpCamera &camera)> added;
        std::function<void(const PtpCamera &camera)> removed; // not seen any more, which may be a false alarm
        std::function<void(const PtpCamera &camera)> leftBus; // unplugged or switched off, for certain
        std::function<void()> enumerated;                     // once: what was there at the start has been added
    };

    virtual ~PtpCameraBrowser() = default;
    virtual void start(Events events) = 0;
    virtual void stop() = 0; // no event comes afterwards
    virtual std::vector<PtpCamera> devices() const = 0;
    virtual bool isIdentifying() const = 0; // something is there that has not told its name yet
};
