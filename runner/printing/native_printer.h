#pragma once

#include "runner/printing/print_ticket.h"

#include <QVariantMap>

// The machine's printing: hands documents to the system's queues. All functions block; throws PrintError.
namespace native_printer {

// The settings of a ticket, or the queue's own ones if there is none.
PrintSettings settings(const QString &queue, const QString &ticket);

// A named paper of a queue, upright, in points; empty if the driver has none of this name.
QSizeF paperSize(const QString &queue, const QString &paper);

// An option of a queue's driver, in the driver's own words.
struct OfferedOption {
    QString name, label, group;
    QStringList choices, labels;
};

// What a queue's driver offers, and what is chosen of it. No two choices exclude each other.
struct Offer {
    PrintSettings settings;
    QList<OfferedOption> options;
    QSizeF smallestPaper, largestPaper; // that people may type, in points; empty: none
};
struct Choice {
    QString option, value;
};

// The choices of a ticket, or the queue's own, after one more.
Offer offer(const QString &queue, const QString &ticket, const Choice &changed);

struct Request {
    QString queue, file, jobRef;
    int copies = 0;
    QString ticket;
    bool colourManaged = false; // the photo has the printer's colours already
    PhotoLayout layout;
    std::optional<QMap<QString, QString>> documentOptions; // a calibrated list that takes the place of the ticket's
    QMap<QString, QString> options;                        // single ones, which win over both
};
Request readRequest(const QVariantMap &arguments);

// Answers the system's name of the job, such as "DS620-17". A reference prints at most once: when the queue knows it
// already, that job is the answer.
QString submit(const Request &request);

// The calibrated options, checked.
QMap<QString, QString> checkedDocumentOptions(const QMap<QString, QString> &options, const QString &paper);

} // namespace native_printer
