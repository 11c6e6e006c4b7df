/*
 * Builds the application and hands it out without its type. Both callbacks hold a bare pointer, so
 * they may be called only while the shared pointer lives.
 */
#include "app/start_app.h"

#include "shell/application.h"

StartedApp startApp(const AppPaths &paths, Channels &channels, CaptureDevices &webcams, PtpPorts &usb,
                    QQuickWindow &window) {
    const auto application = std::make_shared<Application>(paths, channels, webcams, usb, window);
    return {[app = application.get()] { app->requestExit(); }, [app = application.get()] { app->raise(); },
            application};
}
