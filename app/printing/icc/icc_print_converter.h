#pragma once

#include <QByteArray>

// The same photo in the colours of a printer and its paper, as a PNG without a profile. Intent as in ICC: 0 perceptual,
// 1 relative with black point compensation. Throws if that isn't possible. Blocks.
QByteArray convertForPrinter(const QByteArray &photo, const QByteArray &printerProfile, int intent);
