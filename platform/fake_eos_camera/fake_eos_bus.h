#pragma once

#include "platform/fake_eos_camera/fake_eos_camera.h"
#include "platform/ptp_cameras/ptp_camera_browser.h"

#include <QObject>

// The USB ports into which scripted cameras are plugged, in place of this machine's own. Lives on the GUI thread, and
// longer than the browsers it makes.
class FakeEosBus : public QObject {
public:
    FakeEosBus() = default;
    ~FakeEosBus() override;

    FakeEosCamera &add(FakeEosCamera::Setup setup); // and plugs it in
    void plug(FakeEosCamera &camera);
    void unplug(FakeEosCamera &camera);
    void raiseFalseAlarm(FakeEosCamera &camera); // the system misses it for a moment, though it is there

    std::unique_ptr<PtpCameraBrowser> makeBrowser();

private:
    class Browser;
    struct Port {
        std::unique_ptr<FakeEosCamera> camera;
        PtpCamera device; // empty: unplugged
    };
    Port &portOf(FakeEosCamera &camera);
    void tell(std::function<void(const PtpCameraBrowser::Events &)> event);

    std::vector<Port> ports_;
    std::vector<Browser *> browsers_;
};
