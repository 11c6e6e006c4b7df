#pragma once

#include "shell/application/core.h"
#include "shell/root_view.h"

#include <QQmlEngine>
#include <QQuickWindow>

// Makes every service once and hands out references. The last member dies first, so everything stands below what it
// uses. Destroy it only after async::finishAll().
class Application {
public:
    Application(const AppPaths &paths, Channels &channels, QQuickWindow &window);

    void requestExit();

private:
    QCoro::Task<> start();
    void showRootView();

    QQuickWindow &window_;
    Core core_;
    // The rooms, each below those it uses.

    RootView rootView_{core_.navigator, core_.routes, core_.window};
    QQmlEngine engine_;
    std::unique_ptr<QQuickItem> root_;
};
