#include "console_screens/home_model.h"

HomeModel::HomeModel(Navigator &navigator, AppModeHolder &mode, WindowService &window, std::function<void()> askToExit,
                     std::unique_ptr<WelcomeModel> welcome, std::unique_ptr<DeviceSummary> devices,
                     std::unique_ptr<DisplayModel> display)
    : navigator_(navigator), mode_(mode), window_(window), askToExit_(std::move(askToExit)),
      welcome_(std::move(welcome)), devices_(std::move(devices)), display_(std::move(display)) {
    connect(&mode_, &AppModeHolder::changed, this, &HomeModel::changed);
    connect(&window_, &WindowService::changed, this, &HomeModel::changed);
}

void HomeModel::openConsole() {
    mode_.set(AppMode::admin);
    navigator_.openRoute("/settings");
}

void HomeModel::toggleWindow() {
    async::detach(this, window_.toggleKiosk(), [](const Problem &) {});
}
