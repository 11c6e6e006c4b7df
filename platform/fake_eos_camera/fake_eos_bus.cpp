/*
 * Puts scripted cameras before the program through the browser interface. Plugging asks the camera
 * for a new device, keeps it in the camera's port and tells the browsers that have started;
 * unplugging empties the port, ends the cable and tells them that the device has left. A browser
 * is on the bus's list from its start until it stops or is destroyed. A pull from the script comes
 * in on the camera's thread and is queued to the bus's own before it touches the ports.
 */
#include "platform/fake_eos_camera/fake_eos_bus.h"

#include <QTimer>
#include <algorithm>

class FakeEosBus::Browser : public PtpCameraBrowser {
public:
    explicit Browser(FakeEosBus &bus) : bus_(bus) {}
    ~Browser() override { stop(); }

    void start(Events events) override {
        this->events = std::move(events);
        bus_.browsers_.push_back(this);
        // As on a real bus, what is there is told a moment later.
        QTimer::singleShot(0, &context_, [this] {
            for (const PtpCamera &camera : devices())
                this->events.added(camera);
            this->events.enumerated();
        });
    }
    void stop() override { std::erase(bus_.browsers_, this); }

    std::vector<PtpCamera> devices() const override {
        std::vector<PtpCamera> cameras;
        for (const Port &port : bus_.ports_)
            if (port.device) cameras.push_back(port.device);
        return cameras;
    }

    bool isIdentifying() const override { return false; }

    Events events;

private:
    FakeEosBus &bus_;
    // Its end cancels the timer of start(), which would otherwise run on a destroyed browser.
    QObject context_;
};

FakeEosBus::~FakeEosBus() {
    for (const Port &port : ports_)
        port.camera->unplug();
}

FakeEosCamera &FakeEosBus::add(FakeEosCamera::Setup setup) {
    ports_.push_back({std::make_unique<FakeEosCamera>(std::move(setup)), {}});
    // Stays valid when ports_ grows, since a port holds its camera by pointer.
    FakeEosCamera &camera = *ports_.back().camera;
    camera.onPulled = [this, &camera](int replugAfterMs) {
        QMetaObject::invokeMethod(
            this,
            [this, &camera, replugAfterMs] {
                unplug(camera);
                // With 3000 the camera comes back three seconds later; with 0 it stays unplugged.
                if (replugAfterMs) QTimer::singleShot(replugAfterMs, this, [this, &camera] { plug(camera); });
            },
            Qt::QueuedConnection);
    };
    plug(camera);
    return camera;
}

FakeEosBus::Port &FakeEosBus::portOf(FakeEosCamera &camera) {
    // The camera must be one that add() returned: the result of the search is used unchecked.
    return *std::ranges::find(ports_, &camera, [](const Port &port) { return port.camera.get(); });
}

void FakeEosBus::tell(std::function<void(const PtpCameraBrowser::Events &)> event) {
    const auto browsers = browsers_; // a listener may end its browser
    // A browser that ended during an earlier call is still in the copy, but no longer in the list,
    // so it isn't touched. The events are copied because a listener may destroy the browser that
    // holds them.
    for (Browser *browser : browsers)
        if (std::ranges::count(browsers_, browser)) event(PtpCameraBrowser::Events(browser->events));
}

void FakeEosBus::plug(FakeEosCamera &camera) {
    Port &port = portOf(camera);
    if (port.device) return;
    port.device = camera.plug();
    tell([device = port.device](const auto &events) { events.added(device); });
}

void FakeEosBus::unplug(FakeEosCamera &camera) {
    // Emptied before anyone is told, so devices() no longer lists it and a second unplugging tells
    // nothing.
    const PtpCamera device = std::exchange(portOf(camera).device, nullptr);
    camera.unplug();
    if (device) tell([&](const auto &events) { events.leftBus(device); });
}

void FakeEosBus::raiseFalseAlarm(FakeEosCamera &camera) {
    const PtpCamera device = portOf(camera).device;
    if (device) tell([&](const auto &events) { events.removed(device); });
}

std::unique_ptr<PtpCameraBrowser> FakeEosBus::makeBrowser() { return std::make_unique<Browser>(*this); }
