#include "ui/typing.h"

#include <QCoreApplication>
#include <QPointerEvent>
#include <QQuickItem>

namespace {

struct TypingHabits : QObject {
    explicit TypingHabits(QQuickWindow &window) : QObject(&window), window(window) {}

    bool eventFilter(QObject *, QEvent *event) override {
        switch (event->type()) {
        case QEvent::KeyPress:
            return press(static_cast<QKeyEvent *>(event)->key());
        case QEvent::MouseButtonPress:
        case QEvent::TouchBegin:
            finishTyping(static_cast<QPointerEvent *>(event)->points().first().position());
            [[fallthrough]];
        default:
            return false;
        }
    }
    // Qt's buttons know the space bar only.
    bool press(int key) {
        QQuickItem *const button = window.activeFocusItem();
        if ((key != Qt::Key_Return && key != Qt::Key_Enter) || !button || !button->inherits("QQuickAbstractButton"))
            return false;
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent space(type, Qt::Key_Space, {}, " ");
            QCoreApplication::sendEvent(button, &space);
        }
        return true;
    }
    void finishTyping(QPointF place) {
        QQuickItem *const typed = window.activeFocusItem();
        if (!typed || !typed->flags().testFlag(QQuickItem::ItemAcceptsInputMethod)) return;
        if (!typed->contains(typed->mapFromScene(place))) typed->setFocus(false);
    }

    QQuickWindow &window;
};

} // namespace

void addTypingHabits(QQuickWindow &window) { window.installEventFilter(new TypingHabits(window)); }
