#pragma once

#include "printing/printer_service.h"
#include "ui/notice_service.h"

// Orders a job anew and tells the operator what came of it, also when the page has been left.
QCoro::Task<> reprintAndTell(PrinterService &service, NoticeService &notices, PrintJobRef job, int copies);

// The same for many, one after another and to the end. Those that fail are named.
QCoro::Task<> reprintAllAndTell(PrinterService &service, NoticeService &notices, std::vector<PrintJobRef> jobs,
                                int copies);
