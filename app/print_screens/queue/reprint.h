#pragma once

#include "print_screens/print_desk.h"

// These order prints and tell the operator what came of it, also when the page has been left.
QCoro::Task<> reprintAndTell(PrintDesk desk, PrintJobRef job, int copies);
QCoro::Task<> resubmitAndTell(PrintDesk desk, PrintJobRef job); // see PrinterService::resubmit

void tellReprintOrdered(const PrintDesk &desk, const SubmissionReceipt &receipt, const QString &number, int copies,
                        const NoticeService::Answer &answer);

// Copies of many photos, one after another and to the end. Those that fail are named.
QCoro::Task<> reprintAllAndTell(PrintDesk desk, std::vector<PrintJobRef> jobs, int copies);
