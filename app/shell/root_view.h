#pragma once

#include "shell/core/window_service.h"
#include "shell/page_stack.h"

// What Main.qml shows and does.
class RootView : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")

public:
    RootView(Navigator &navigator, const RouteTable &routes, WindowService &window)
        : navigator_(navigator), routes_(routes), window_(window) {}

    Q_INVOKABLE void showPages(PageStack *pages) { pages->show(navigator_, routes_); }
    Q_INVOKABLE void toggleWindow();

private:
    Navigator &navigator_;
    const RouteTable &routes_;
    WindowService &window_;
};
