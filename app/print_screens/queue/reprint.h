#pragma once

#include "printing/printer_service.h"
#include "ui/notice_service.h"

// Orders a job anew and tells the operator what came of it, also when the page has been left.
QCoro::Task<> reprintAndTell(PrinterService &service, NoticeService &notices, PrintJobRef job, int copies);
