#include "app/start_app.h"

#include "shell/application.h"

StartedApp startApp(const AppPaths &paths, Channels &channels, CaptureDevices &webcams, PtpPorts &usb,
                    QQuickWindow &window) {
    const auto application = std::make_shared<Application>(paths, channels, webcams, usb, window);
    const auto onExit = [app = application.get()](const std::function<void()> &hear) {
        app->core().exit.add([hear]() -> QCoro::Task<> {
            hear();
            co_return;
        });
    };
    return {[app = application.get()] { app->requestExit(); }, [app = application.get()] { app->raise(); }, onExit,
            application};
}
