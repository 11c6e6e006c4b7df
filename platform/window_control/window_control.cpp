/*
 * Carries out the application's wishes on one QWindow and, as its event filter, turns focus, F11
 * and closing into signals. The wanted minimum size is kept in minimum_ and fitted again whenever
 * the screen or its available area changes.
 */
#include "platform/window_control/window_control.h"

#include <QKeyEvent>
#include <QScreen>

WindowControl::WindowControl(QWindow &window) : window_(window) {
    window_.installEventFilter(this);
    connect(&window_, &QWindow::windowStateChanged, this, &WindowControl::stateChanged);
    connect(&window_, &QWindow::screenChanged, this, &WindowControl::followScreen);
    followScreen();
}

void WindowControl::setMinimumSize(const QSize &size) {
    minimum_ = size;
    fitMinimum();
}

void WindowControl::followScreen() {
    // Otherwise the screen that the window has left would still call fitMinimum(). The first time
    // there is no connection, which does no harm.
    disconnect(screen_);
    if (const QScreen *screen = window_.screen())
        screen_ = connect(screen, &QScreen::availableGeometryChanged, this, &WindowControl::fitMinimum);
    fitMinimum();
}

void WindowControl::fitMinimum() {
    // Width and height are limited separately: 1280x900 on 1366x768 becomes 1280x768.
    if (window_.screen()) window_.setMinimumSize(minimum_.boundedTo(window_.screen()->availableSize()));
}

void WindowControl::centre() {
    if (!window_.screen()) return;
    QRect frame({}, window_.size());
    frame.moveCenter(window_.screen()->availableGeometry().center());
    window_.setPosition(frame.topLeft());
}

void WindowControl::setTitleBarHidden(bool hidden) { window_.setFlag(Qt::FramelessWindowHint, hidden); }

void WindowControl::maximize() { window_.setWindowStates(Qt::WindowMaximized); }

void WindowControl::restore() { window_.setWindowStates(Qt::WindowNoState); }

// The other states stay set, so that raise() brings a maximized or full-screen window back as it
// was.
void WindowControl::minimize() { window_.setWindowStates(window_.windowStates() | Qt::WindowMinimized); }

void WindowControl::raise() {
    window_.setWindowStates(window_.windowStates() & ~Qt::WindowMinimized);
    window_.raise();
    window_.requestActivate();
}

void WindowControl::destroy() {
    // Has to come first, or eventFilter() would refuse the close that follows.
    setPreventClose(false);
    window_.close();
    emit closed();
}

bool WindowControl::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() == QEvent::FocusIn) emit focusGained();
    if (event->type() == QEvent::KeyPress) {
        const auto &key = static_cast<const QKeyEvent &>(*event);
        // Holding the key down counts once.
        if (key.key() == Qt::Key_F11 && !key.isAutoRepeat()) emit fullScreenKeyPressed();
    }
    if (event->type() != QEvent::Close || !preventClose_) return QObject::eventFilter(watched, event);
    // Ignoring the event refuses the close; returning true keeps it from the window itself.
    event->ignore();
    emit closeRequested();
    return true;
}
