#pragma once

#include "printing/printer_profile.h"

// A page that shows how a profile prints: lines along the edges and the safe area, corner marks, colour bars, and the
// settings themselves. As large as the profile's paper at 300 dpi, as a PNG.
QByteArray renderProfileTestPage(const PrinterProfile &profile, const QDateTime &time);
