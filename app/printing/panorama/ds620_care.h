#pragma once

#include "printing/paper/paper_ledger.h"
#include "printing/printer_service.h"

// For the start, before the first order: no DS620 gets a job until the ledger has told which ones are held since
// before, or by a panorama that broke off with the last life of the booth.
QCoro::Task<> learnHolds(PrinterService &service, PaperLedger &ledger);

// What the operator does with a DS620. Both ask the printer itself, and throw if it prints or doesn't answer.

// Counts its paper into the ledger.
QCoro::Task<PaperReading> readPaperOfDs620(PrinterService &service, PaperLedger &ledger, QString printerId,
                                           QString printerName);

// After somebody has looked at its sheets: lets a held one print again, if it is idle.
QCoro::Task<> resumeDs620(PrinterService &service, PaperLedger &ledger, QString printerId);
