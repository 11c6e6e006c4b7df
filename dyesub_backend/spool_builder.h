#pragma once

#include "dyesub_backend/dnp_command.h"

#include <QImage>

namespace dyesub {

constexpr int printable_width = 1844; // dots; the printer leaves the rest of the paper's width white

// A picture as large as it must be to cover the paper of a panorama: upright, its long side from top to bottom, in the
// colours of sRGB. Throws std::runtime_error if it can't be read or is too large.
QImage read_panorama(const QString &file, int panels);

// The print job of a panorama. What hangs over is cut off on both sides alike. It is led through a file, so that a full
// disk is noticed before paper moves; the file has gone when this returns. Throws std::runtime_error.
Bytes make_spool(const QImage &picture, int panels, const QString &file);

} // namespace dyesub
