#pragma once

#include "printing/printer_service.h"

// For an event that was deleted: what waits for a printer, or in one that can't go on, would come out at the next
// party. A sheet that a printer is at comes out.
QCoro::Task<> cancelWaitingPrints(PrinterService &service, QString eventId);
