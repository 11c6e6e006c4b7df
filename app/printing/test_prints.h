#pragma once

#include "printing/printer_service.h"

// Prints and waits until the printer has taken the job; the answer is its number. A job that no printer can take for
// now is not waited for. Throws if it can't be printed or was cancelled.
QCoro::Task<QString> printAndWait(PrinterService &service, PrintRequest request);

// One sheet that shows how a profile prints, with the paper that its printer has now.
QCoro::Task<QString> printProfileTestPage(PrinterService &service, PrinterProfile profile);

// Pages that check the printer itself, on a paper such as "4x6".
QCoro::Task<QString> printPrinterTestPage(PrinterService &service, PrinterInfo printer, int copies, QString paperSize);
