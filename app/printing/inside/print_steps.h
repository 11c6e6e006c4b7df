#pragma once

#include "printing/print_driver.h"

// What a print goes through between its stored picture and its driver: step after step, each from file to file. The
// files are written into `folder`, in a worker; the answer is what the driver gets. `iccFolder` is an
// IccProfileStore's.
QCoro::Task<PrintOrder> prepareForPrinter(PrintOrder order, const PrintDriver *driver, QString iccFolder,
                                          QString folder);
