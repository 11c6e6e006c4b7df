#pragma once

#include <QCoreApplication>
#include <QQuickWindow>

// Tells a page of each touch while it is seen. Its dialogs and menus lie above it, and would keep theirs to themselves.
class TouchWatch : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT

public:
    TouchWatch() { QCoreApplication::instance()->installEventFilter(this); }

signals:
    void touched();

protected:
    bool eventFilter(QObject *target, QEvent *event) override {
        const bool isTouch = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::TouchBegin;
        if (isTouch && target == window() && isVisible()) emit touched();
        return false;
    }
};
