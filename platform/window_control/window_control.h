#pragma once

#include <QWindow>

// What the application may do with the booth's one window. The window system carries it out a little later.
class WindowControl : public QObject {
    Q_OBJECT

public:
    explicit WindowControl(QWindow &window);

    void setTitle(const QString &title) { window_.setTitle(title); }
    void setSize(const QSize &size) { window_.resize(size); }
    void setMinimumSize(const QSize &size); // less on a screen that has less
    void centre();
    void setTitleBarHidden(bool hidden);
    void show() { window_.setVisible(true); }
    void maximize();
    void restore();
    void minimize();
    void raise(); // in front of other programs

    bool isFullScreen() const { return window_.windowStates() & Qt::WindowFullScreen; }
    bool isMaximized() const { return window_.windowStates() & Qt::WindowMaximized; }
    bool isMinimized() const { return window_.windowStates() & Qt::WindowMinimized; }

    // Refuses the window system's wish to close the window and passes it on as closeRequested().
    void setPreventClose(bool prevent) { preventClose_ = prevent; }
    void destroy();

signals:
    void closeRequested();
    void closed();
    void focusGained();
    void stateChanged();
    void fullScreenKeyPressed(); // F11, whatever page or dialog is open

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void followScreen();
    void fitMinimum();

    QWindow &window_;
    QSize minimum_;
    QMetaObject::Connection screen_;
    bool preventClose_ = false;
};
