#pragma once

#include "platform/ptp_usb/ptp_usb_pipe.h"
#include "platform/scripted_cameras/scripted_camera.h"

#include <atomic>

// What a scripted camera makes of the containers on a USB cable, whoever carries them.
class ScriptedWire {
public:
    explicit ScriptedWire(ScriptedCamera &camera) : camera_(camera) {}

    // The containers with which the camera answers; none while data is still to come, or when it is silent.
    std::vector<PtpBytes> receive(PtpView container);
    static PtpBytes eventContainer(const PtpEvent &event);

private:
    ScriptedCamera &camera_;
    ScriptedCamera::Request request_;
    PtpBytes incoming_; // a container that is still coming
};

// A cable to a scripted camera, for the simulated booth.
class ScriptedPipe : public PtpPipe {
public:
    explicit ScriptedPipe(std::shared_ptr<ScriptedCamera> camera, std::shared_ptr<std::atomic<bool>> isPlugged)
        : camera_(std::move(camera)), isPlugged_(std::move(isPlugged)) {}

    int write(PtpView bytes, Limit limit) override;
    int read(std::span<uint8_t> bytes, Limit limit) override;
    PtpBytes readEvent(Limit limit) override;
    void cancelTransaction(uint32_t) override { answers_.clear(); }
    void reset() override { camera_->plugOut(); }

private:
    const std::shared_ptr<ScriptedCamera> camera_;
    const std::shared_ptr<std::atomic<bool>> isPlugged_;
    ScriptedWire wire_{*camera_};
    std::vector<PtpBytes> answers_;
    size_t position_ = 0; // in the first one
};
