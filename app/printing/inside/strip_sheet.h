#pragma once

#include "printing/print_driver.h"

// Two strips of 2×6 inches on one sheet of 4×6, which the printer's cutter parts.
inline const QString stripMode = "2x6x2";

// A profile for a template whose prints are strips, or for one whose prints aren't.
PrinterProfile adaptedToStrips(PrinterProfile profile, bool strips);

// Settles what such a sheet needs of what the printer offers: a paper that lies, the cutter and a resolution. Throws if
// it has no such thing.
PrinterProfile withStripSheet(PrinterProfile profile, const DriverOffer &offer);

// The settled options, which win over the profile's own.
QMap<QString, QString> stripOptions(const PrinterProfile &settled);

// The sheet as a PDF of one page. Scale and offsets are in it. Blocks.
QByteArray renderStripSheet(const QByteArray &photo, const PrinterProfile &settled);
