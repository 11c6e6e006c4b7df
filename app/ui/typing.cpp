/*
 * Watches a window's events before its items get them. Enter on a focused button is replaced by a
 * space bar press, while a mouse or touch press goes on to its target after it has perhaps taken
 * the focus from a text field.
 */
#include "ui/typing.h"

#include "ui/press.h"

#include <QCoreApplication>
#include <QQuickItem>

namespace {

struct TypingHabits : QObject {
    explicit TypingHabits(QQuickWindow &window) : QObject(&window), window(window) {}

    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() == QEvent::KeyPress) return press(static_cast<QKeyEvent *>(event)->key());
        if (const auto place = pressedPlace(*event)) finishTyping(*place);
        return false;
    }
    // Qt's buttons know the space bar only.
    bool press(int key) {
        QQuickItem *const button = window.activeFocusItem();
        if ((key != Qt::Key_Return && key != Qt::Key_Enter) || !button || !button->inherits("QQuickAbstractButton"))
            return false;
        // A button clicks when the space bar is released, so it needs both events. They go
        // straight to the button and don't pass this filter again.
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent space(type, Qt::Key_Space, {}, " ");
            QCoreApplication::sendEvent(button, &space);
        }
        return true;
    }
    void finishTyping(QPointF place) {
        QQuickItem *const typed = window.activeFocusItem();
        if (!typed || !typed->flags().testFlag(QQuickItem::ItemAcceptsInputMethod)) return;
        // A press inside the field keeps the focus, as it may just move the cursor.
        if (!typed->contains(typed->mapFromScene(place))) typed->setFocus(false);
    }

    QQuickWindow &window;
};

} // namespace

// The window is the filter's parent and deletes it.
void addTypingHabits(QQuickWindow &window) { window.installEventFilter(new TypingHabits(window)); }
