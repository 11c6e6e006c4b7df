#pragma once

#include "printing/print_history.h"
#include "printing/printer_list.h"

// An event's prints, by photo number; photos without one come last.
std::vector<PrintJobRef> byPhotoNumber(std::vector<PrintJobRef> jobs);
std::tuple<bool, qint64, QDateTime> placeByNumber(const PrintJob &job);

// The printers that have printed some of these jobs, with their names and the copies on paper.
struct PrinterTotal {
    QString key, name;
    int copies = 0;
};
QList<PrinterTotal> printerTotals(const std::vector<PrintJobRef> &jobs, const QList<PrinterInfo> &printers);

// The table for the accountant: for each event its totals, its printers and every print. It opens in spreadsheet
// programs, which find no formulas in it. `shots` counts the photos taken at each event.
QByteArray printDataCsv(const PrintHistory &history, const QList<PrinterInfo> &printers, const QStringList &eventIds,
                        const QHash<QString, qint64> &shots);
