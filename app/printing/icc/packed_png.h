#pragma once

#include <QImage>

// A PNG of the colours of a Format_RGBA8888 image, packed fast and by all cores.
QByteArray packPng(const QImage &image);
