/*
 * Opens pages from the start page, builds the workbench on demand and passes on changes of mode
 * and window.
 */
#include "console_screens/home_model.h"

HomeModel::HomeModel(Navigator &navigator, AppModeHolder &mode, WindowService &window, std::function<void()> askToExit,
                     Parts parts)
    : navigator_(navigator), mode_(mode), window_(window), askToExit_(std::move(askToExit)), parts_(std::move(parts)) {
    connect(&mode_, &AppModeHolder::changed, this, &HomeModel::changed);
    connect(&window_, &WindowService::changed, this, &HomeModel::changed);
}

// Built at the first read and then kept, so QML gets the same object each time, as a CONSTANT
// property requires.
CardList *HomeModel::workbench() {
    if (!workbench_) workbench_ = parts_.makeWorkbench();
    return workbench_.get();
}

void HomeModel::openForOperator(const QString &route) {
    // Set before the route opens, so that the page starts in admin mode.
    mode_.set(AppMode::admin);
    navigator_.openRoute(route);
}

void HomeModel::toggleWindow() {
    async::detach(this, window_.toggleKiosk(), [](const Problem &) {});
}
