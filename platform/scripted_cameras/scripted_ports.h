#pragma once

#include "platform/ptp_cameras/ptp_ports.h"
#include "platform/scripted_cameras/scripted_camera.h"

#include <QObject>
#include <atomic>

// Ports into which scripted cameras are plugged, in place of this machine's own. Lives on the GUI thread.
class ScriptedPorts : public PtpPorts {
public:
    void add(const std::shared_ptr<ScriptedCamera> &camera); // and plugs it in
    void plug(const ScriptedCamera &camera);
    void unplug(const ScriptedCamera &camera);

    void watch(std::function<void()> changed) override { changed_ = std::move(changed); }
    std::vector<UsbDevice> cameras() override;
    bool areScripted() const override { return true; }
    std::unique_ptr<PtpPipe> open(const UsbDevice &device) const override;

private:
    using IsPlugged = std::shared_ptr<std::atomic<bool>>;
    struct Port {
        std::shared_ptr<ScriptedCamera> camera;
        UsbDevice device;
        IsPlugged isPlugged; // another one for each plugging
    };
    Port &portOf(const ScriptedCamera &camera);
    void tellLater();

    mutable std::mutex mutex_; // of the ports
    std::vector<Port> ports_;
    std::function<void()> changed_;
    QObject context_; // what still comes from a camera's thread finds nobody once this is gone
};
