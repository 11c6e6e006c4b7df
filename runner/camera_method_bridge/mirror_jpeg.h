#pragma once

#include <QByteArray>

// The picture with left and right exchanged, in its own format. Empty when the bytes are no picture. Takes a while:
// call it in a worker.
QByteArray mirrorJpeg(const QByteArray &bytes);
