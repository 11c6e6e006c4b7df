#pragma once

#include "core/window_service.h"
#include "shell/route_table.h"

// Gives guests the whole screen, whichever way the booth comes to them: with F11 the operator may have left it in an
// ordinary window.
class GuestWindow : public QObject {
    Q_OBJECT

public:
    GuestWindow(const Navigator &navigator, const RouteTable &routes, const AppModeHolder &mode, WindowService &window);

private:
    void enterKiosk();

    WindowService &window_;
    QString route_; // seen last
};
