#pragma once

#include <QQuickWindow>

// What people expect of a keyboard: Enter presses the button that has the focus. A press beside the text that somebody
// is typing finishes it: the field loses the focus, and what was typed counts.
void addTypingHabits(QQuickWindow &window);
