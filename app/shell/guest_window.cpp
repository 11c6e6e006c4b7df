/*
 * Asks for the kiosk window when the mode turns to kiosk or a page framed for guests comes to the
 * front.
 */
#include "shell/guest_window.h"

GuestWindow::GuestWindow(const Navigator &navigator, const RouteTable &routes, const AppModeHolder &mode,
                         WindowService &window)
    : window_(window) {
    connect(&mode, &AppModeHolder::changed, this, [this, &mode] {
        if (mode.isKiosk()) enterKiosk();
    });
    connect(&navigator, &Navigator::changed, this, [this, &navigator, &routes] {
        const QString route = navigator.currentRoute();
        // A change that leaves the front route as it was asks for nothing; an empty route has no
        // entry to look up.
        if (std::exchange(route_, route) == route || route.isEmpty()) return;
        if (routes.at(route).page.frame == RouteTable::Guests) enterKiosk();
    });
}

void GuestWindow::enterKiosk() {
    async::detach(&window_, window_.enterKiosk(), [](const Problem &) {});
}
