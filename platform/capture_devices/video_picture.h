#pragma once

#include <QImage>
#include <QVideoFrame>

// A webcam's frame as a picture with BGRA in memory; null for a damaged frame or a format that webcams don't use.
// QVideoFrame::toImage() is not for us: outside the GUI thread Qt 6.4 crashes in it.
QImage toPicture(QVideoFrame frame);

bool canBecomePicture(QVideoFrameFormat::PixelFormat format);
