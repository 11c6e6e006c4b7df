#include "ui/typing.h"

#include <QPointerEvent>
#include <QQuickItem>

namespace {

struct PressFilter : QObject {
    explicit PressFilter(QQuickWindow &window) : QObject(&window), window(window) {}

    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() != QEvent::MouseButtonPress && event->type() != QEvent::TouchBegin) return false;
        QQuickItem *typed = window.activeFocusItem();
        if (!typed || !typed->flags().testFlag(QQuickItem::ItemAcceptsInputMethod)) return false;
        const QPointF place = static_cast<QPointerEvent *>(event)->points().first().position();
        if (!typed->contains(typed->mapFromScene(place))) typed->setFocus(false);
        return false;
    }

    QQuickWindow &window;
};

} // namespace

void finishTypingOnPress(QQuickWindow &window) { window.installEventFilter(new PressFilter(window)); }
