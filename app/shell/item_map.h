#pragma once

#include <QQuickWindow>

// Tells tests outside the program where to click: the file named by KIOSK_ITEM_MAP holds a line "objectName x y" for
// each visible item, in the screen's coordinates, ten times a second.
void keepItemMap(QQuickWindow &window);
