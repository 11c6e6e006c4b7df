#pragma once

#include "printing/printer_list.h"
#include "printing/printer_profile_service.h"

// Where a guest's photo prints: `route` is what its template is bound to. Without such a binding it is the first real
// printer. While that one can't print, another photo printer or one of its kind stands in: no guest's photo goes to an
// office printer because the paper is out. Empty if there is no printer at all.
QList<PrinterProfile> choosePrinters(const QList<PrinterProfile> &route, const QList<PrinterInfo> &printers);

// The same for a template, with the printers as they are now. Throws if there is none.
QCoro::Task<QList<PrinterProfile>> printersFor(PrinterProfileService &profiles, PrinterList &printers,
                                               QString templateId, QStringList boundProfileIds);
