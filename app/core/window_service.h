#pragma once

#include "base/chain.h"
#include "core/window_trace.h"
#include "platform/window_control/window_control.h"

#include <QElapsedTimer>

// The window's two forms: kiosk (maximised, without a title bar) and an ordinary window. All changes run one after the
// other. Which form it has is always asked from the window, never remembered.
class WindowService : public QObject {
    Q_OBJECT

public:
    WindowService(WindowControl &window, WindowTrace &trace,
                  std::chrono::milliseconds cooldown = std::chrono::milliseconds(300));

    QCoro::Task<> prepare(); // at the start: title and size, then the kiosk form
    QCoro::Task<> enterKiosk();
    // Dropped while another toggle runs and shortly after it: a nervous finger on F11 changes the window once.
    QCoro::Task<> toggleKiosk();
    void minimize();
    void raise() { window_.raise(); }

    bool isFullScreenOrMaximized() const { return window_.isFullScreen() || window_.isMaximized(); }
    bool isMinimized() const { return window_.isMinimized(); }

signals:
    void changed();
    void focusGained();

private:
    QCoro::Task<> enterNow();
    QCoro::Task<> leaveNow();
    QCoro::Task<> toggleNow();
    void step(const QString &label, const std::function<void()> &action);

    WindowControl &window_;
    WindowTrace &trace_;
    const std::chrono::milliseconds cooldown_; // after a toggle
    async::Chain operations_;
    bool toggling_ = false;
    QElapsedTimer sinceToggle_;
};
