/*
 * Keeps scripted cameras in a list of ports and lets them come and go like USB devices. plug() and
 * unplug() change a flag that the port shares with its open pipes, then have the watcher told from
 * the event loop. A pull that a camera reports itself is first queued to context_, and mutex_
 * guards the list throughout.
 */
#include "platform/scripted_cameras/scripted_ports.h"

#include "platform/scripted_cameras/scripted_pipe.h"

#include <QTimer>
#include <algorithm>

void ScriptedPorts::add(const std::shared_ptr<ScriptedCamera> &camera) {
    {
        // Must be released before plug() below, which locks the same mutex; it cannot be locked
        // twice by one thread.
        const std::lock_guard lock(mutex_);
        const std::string number = std::to_string(ports_.size() + 1);
        ports_.push_back({camera,
                          {.path = "scripted/" + number,
                           .vendorId = camera->vendorId(),
                           .productId = camera->productId(),
                           .name = camera->model(),
                           .serial = camera->serial(),
                           .port = "9-" + number,
                           .busNumber = 9,
                           .interfaceClasses = {6}},
                          std::make_shared<std::atomic<bool>>(false)});
    }
    // The bare pointer is on purpose: a shared one in the camera's own callback would keep the
    // camera alive forever.
    camera->onPulled = [this, camera = camera.get()](int replugAfterMs) {
        const auto pull = [this, camera, replugAfterMs] {
            unplug(*camera);
            // With 0 the camera stays out until somebody calls plug().
            if (replugAfterMs) QTimer::singleShot(replugAfterMs, &context_, [this, camera] { plug(*camera); });
        };
        QMetaObject::invokeMethod(&context_, pull, Qt::QueuedConnection);
    };
    plug(*camera);
}

// Call with mutex_ held, and only for a camera that was added: the search has no answer for
// others.
ScriptedPorts::Port &ScriptedPorts::portOf(const ScriptedCamera &camera) {
    return *std::ranges::find(ports_, &camera, [](const Port &port) { return port.camera.get(); });
}

void ScriptedPorts::plug(const ScriptedCamera &camera) {
    const std::lock_guard lock(mutex_);
    Port &port = portOf(camera);
    if (*port.isPlugged) return;
    // A new flag, not the old one set to true: a pipe from before the pull holds the old one and
    // so stays dead after replugging.
    port.isPlugged = std::make_shared<std::atomic<bool>>(true);
    ++port.device.deviceAddress; // as the system counts them
    tellLater();
}

void ScriptedPorts::unplug(const ScriptedCamera &camera) {
    const std::lock_guard lock(mutex_);
    Port &port = portOf(camera);
    if (!port.isPlugged->exchange(false)) return;
    port.camera->plugOut();
    tellLater();
}

void ScriptedPorts::tellLater() {
    // Runs after the caller has let go of mutex_, so the watcher can call cameras() without a
    // deadlock. One that is set after add() but before the timer fires is still told.
    QTimer::singleShot(0, &context_, [this] {
        if (changed_) changed_();
    });
}

std::vector<UsbDevice> ScriptedPorts::cameras() {
    const std::lock_guard lock(mutex_);
    std::vector<UsbDevice> devices;
    for (const Port &port : ports_)
        if (*port.isPlugged) devices.push_back(port.device);
    return devices;
}

std::unique_ptr<PtpPipe> ScriptedPorts::open(const UsbDevice &device) const {
    const std::lock_guard lock(mutex_);
    const auto port = std::ranges::find(ports_, device, &Port::device);
    if (port == ports_.end() || !*port->isPlugged) throw std::runtime_error("相机已断开");
    return std::make_unique<ScriptedPipe>(port->camera, port->isPlugged);
}
