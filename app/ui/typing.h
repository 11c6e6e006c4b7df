#pragma once

#include <QQuickWindow>

// A press beside the text that somebody is typing finishes it: the field loses the focus, and what was typed counts.
void finishTypingOnPress(QQuickWindow &window);
