/*
 * Switches the window between its two forms and drops hasty toggles. Entering and toggling queue
 * their work in operations_, which ends in enterNow() or leaveNow(); these change the window
 * through step(), so the trace has a line before and after each change. minimize() does not go
 * through the queue.
 */
#include "core/window_service.h"

using namespace std::chrono_literals;

WindowService::WindowService(WindowControl &window, WindowTrace &trace, std::chrono::milliseconds cooldown)
    : window_(window), trace_(trace), cooldown_(cooldown) {
    connect(&window_, &WindowControl::stateChanged, this, &WindowService::changed);
    connect(&window_, &WindowControl::focusGained, this, &WindowService::focusGained);
    connect(&window_, &WindowControl::fullScreenKeyPressed, this,
            [this] { async::detach(this, toggleKiosk(), [](const Problem &) {}); });
}

QCoro::Task<> WindowService::prepare() {
    window_.setTitle("晴岚映像 Snap Kiosk");
    window_.setSize({1280, 800});
    window_.setMinimumSize({800, 600});
    window_.centre();
    // The kiosk form is taken on before show(), so the window first appears in it.
    co_await enterKiosk();
    window_.show();
}

QCoro::Task<> WindowService::enterKiosk() {
    return operations_.run([this] {
        trace_.write("enter: 入口");
        return enterNow();
    });
}

QCoro::Task<> WindowService::enterNow() {
    step("enter: setTitleBarStyle(hidden)+maximize()", [this] {
        window_.setTitleBarHidden(true);
        window_.maximize();
    });
    co_return;
}

QCoro::Task<> WindowService::leaveNow() {
    step("exit: restore()", [this] { window_.restore(); });
    co_await QCoro::sleepFor(80ms); // window managers forget the size when both change at once
    step("exit: setTitleBarStyle(normal)", [this] { window_.setTitleBarHidden(false); });
}

QCoro::Task<> WindowService::toggleKiosk() {
    trace_.write(QStringLiteral("toggle: 进入 (busy=%1)").arg(toggling_));
    if (toggling_) {
        trace_.write("toggle: busy-drop 上一次切换仍在执行 → 丢弃本次按键");
        co_return;
    }
    // The timer is invalid until a toggle has ended, so the first one passes. With a cooldown of
    // 300 ms, a key 120 ms after the end of the last toggle is dropped and does not restart the
    // timer.
    if (sinceToggle_.isValid() && !sinceToggle_.hasExpired(cooldown_.count())) {
        trace_.write(QStringLiteral("toggle: cooldown-drop %1 ms (cooldown=%2ms) → 丢弃本次按键")
                         .arg(sinceToggle_.elapsed())
                         .arg(cooldown_.count()));
        co_return;
    }
    // Set before queueing, so that a key pressed while this toggle still waits for its turn is
    // dropped too.
    toggling_ = true;
    auto toggling = operations_.run([this] { return toggleNow(); });
    co_await toggling;
    sinceToggle_.start();
    toggling_ = false;
}

QCoro::Task<> WindowService::toggleNow() {
    // Asked only when the toggle's turn has come, after earlier changes. It calls enterNow()
    // because enterKiosk() would queue behind this very toggle.
    if (isFullScreenOrMaximized())
        co_await leaveNow();
    else
        co_await enterNow();
    trace_.write("toggle: 完成");
}

void WindowService::minimize() {
    trace_.write("minimize: taskbar");
    window_.minimize();
    trace_.write("minimize: taskbar ← 完成");
}

void WindowService::step(const QString &label, const std::function<void()> &action) {
    trace_.write(label + " ->");
    action();
    trace_.write(label + " <-");
}
