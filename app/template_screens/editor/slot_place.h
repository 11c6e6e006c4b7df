#pragma once

#include <QImage>

// What stands in a photo slot while there is no photo: the number of the shot, in a colour of its own.
QImage slotPlace(int slot, QSize size, double radius, bool outlined);
