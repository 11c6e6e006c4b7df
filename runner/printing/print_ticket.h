#pragma once

#include "runner/printing/print_document.h"

#include <QMap>

// How a queue prints: its driver's options and the paper.
struct PrintSettings {
    QMap<QString, QString> options;
    PrintPaper paper;
    bool operator==(const PrintSettings &) const = default;
};

// The settings as one text, which the application keeps in a printer profile.
QString makePrintTicket(const QString &queue, const PrintSettings &settings);

// Throws PrintError if the ticket is damaged or belongs to another queue.
PrintSettings readPrintTicket(const QString &queue, const QString &ticket);
