#pragma once

#include <QPointerEvent>
#include <optional>

// Where in the window the mouse or a finger begins to press. While others rest on the glass, one more finger is no new
// touch to Qt but a change of theirs.
inline std::optional<QPointF> pressedPlace(const QEvent &event) {
    const QEvent::Type type = event.type();
    const bool isMouse = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick;
    if (!isMouse && type != QEvent::TouchBegin && type != QEvent::TouchUpdate) return {};
    for (const QEventPoint &point : static_cast<const QPointerEvent &>(event).points())
        if (isMouse || point.state() == QEventPoint::Pressed) return point.position();
    return {};
}
