#pragma once

#include "ui/press.h"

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
        if (target == window() && isVisible() && pressedPlace(*event)) emit touched();
        return false;
    }
};
