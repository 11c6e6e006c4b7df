#include "app/start_app.h"

#include "shell/application.h"

StartedApp startApp(const AppPaths &paths, Channels &channels, CaptureDevices &webcams, QQuickWindow &window) {
    const auto application = std::make_shared<Application>(paths, channels, webcams, window);
    return {[app = application.get()] { app->requestExit(); }, [app = application.get()] { app->raise(); },
            application};
}
