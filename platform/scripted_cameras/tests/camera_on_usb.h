#pragma once

#include "platform/played_usb/played_usb_device.h" // before Qt, whose keywords are names in GLib

#include "platform/scripted_cameras/scripted_pipe.h"

#include <thread>

// A scripted camera at the end of a USB cable, as the kernel shows it.
class CameraOnUsb : public PlayedUsbCamera {
public:
    explicit CameraOnUsb(std::shared_ptr<ScriptedCamera> camera, uint8_t address = 0)
        : PlayedUsbCamera(camera->vendorId(), camera->productId(), camera->serial(), address),
          camera_(std::move(camera)) {
        received = [this](uint8_t, const PtpBytes &bytes) {
            for (const PtpBytes &container : wire_.receive(bytes))
                send(pictures, container);
        };
        eventSender_ = std::jthread([this](const std::stop_token &stop) {
            while (!stop.stop_requested())
                if (const auto event = camera_->nextEvent(std::chrono::milliseconds(50)))
                    send(events, ScriptedWire::eventContainer(*event));
        });
    }

private:
    const std::shared_ptr<ScriptedCamera> camera_;
    ScriptedWire wire_{*camera_};
    std::jthread eventSender_;
};
