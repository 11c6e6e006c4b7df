#pragma once

#include <functional>
#include <memory>

class AppPaths;
class CaptureDevices;
class PtpPorts;
class QQuickWindow;
struct Channels;

// All that the program sees of this library. The application lives as long as the pointer; when it has to end, it saves
// its things and closes the window.
struct StartedApp {
    std::function<void()> requestExit;
    std::function<void()> raise; // in front of other programs
    std::shared_ptr<void> application;
};
StartedApp startApp(const AppPaths &paths, Channels &channels, CaptureDevices &webcams, PtpPorts &usb,
                    QQuickWindow &window);
