#pragma once

#include "printing/printer_service.h"

// What a test print came to: its sheets are out, or something keeps its printer from printing.
struct TestPrint {
    QString job;
    Obstacle obstacle = Obstacle::None;
};

// Prints, and ends when that is known. A sheet that can't come out now is taken back, or it would do so hours later,
// when nobody expects it; only one that `mayWait` stays in the queue. Throws if the print was refused.
QCoro::Task<TestPrint> printTest(PrinterService &service, PrintRequest request, bool mayWait = false);

// One sheet that shows how a profile prints, with the paper that its printer has now.
QCoro::Task<TestPrint> printProfileTestPage(PrinterService &service, PrinterProfile profile);

// Pages that check the printer itself. The profile is one for it alone, see plainProfile().
QCoro::Task<TestPrint> printPrinterTestPage(PrinterService &service, PrinterInfo printer, PrinterProfile profile);
