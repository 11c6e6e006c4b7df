#pragma once

#include <QImage>

// How much brighter a dark live picture has to be shown, from 1 to 3.5. Only its middle counts.
double brightnessGain(const QImage &picture);
