#pragma once

#include "printing/print_driver.h"

// A 4R page with the printer's description, colours, greys and fine lines, as a JPEG. It needs no fonts, so that it
// tests the printer alone.
QByteArray renderPrinterTestPage(const PrinterInfo &printer, const QDateTime &time);
