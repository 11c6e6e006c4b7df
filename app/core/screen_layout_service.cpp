/*
 * Keeps the screen layout in memory in step with the stored choice: loading and a successful save
 * both end in show(), which signals only a real change.
 */
#include "core/screen_layout_service.h"

#include "core/stored_choice.h"

namespace {

// The order must match ScreenLayout, whose value serves as the index.
const QStringList layouts = {"landscape", "portrait"};

} // namespace

QCoro::Task<> ScreenLayoutService::load() {
    co_await store_.load();
    show(ScreenLayout(readChoice(store_, "cfg.screenLayout", layouts)));
}

QCoro::Task<> ScreenLayoutService::setLayout(ScreenLayout layout) {
    co_await store_.load();
    auto saving = store_.writeText("cfg.screenLayout", layouts[int(layout)]);
    const bool saved = co_await saving;
    if (!saved) throw Problem("屏幕布局未能保存，请重试");
    show(layout);
}

void ScreenLayoutService::show(ScreenLayout layout) {
    if (std::exchange(layout_, layout) != layout) emit changed();
}
