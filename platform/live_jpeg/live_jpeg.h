#pragma once

#include <QImage>

// Cameras' live pictures from and to JPEG, as fast as it goes: whole photos have their own codecs. Any thread.

struct LiveFrame {
    QImage picture;  // BGRA in memory; its own memory is used again for later frames
    QSize frameSize; // of the JPEG
};

// At least `width` pixels wide, if the frame is. Throws for what is no sound JPEG.
LiveFrame decodeLiveFrame(const QByteArray &jpeg, int width);

QByteArray encodeLiveFrame(const QImage &picture, int quality = 85); // from 90 on with all its colours

// The decoder halves a picture at no cost, while any other size takes longer than the whole. So: how long the longer
// side of a frame gets when it must be at least `width` wide.
int cheapestSide(QSize frame, int width);
