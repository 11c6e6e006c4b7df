#pragma once

#include "printing/print_dispatcher.h"
#include "printing/print_driver.h"
#include "printing/printer_gate.h"

#include <QObject>

// Keeps printers from getting jobs: while a last one is in doubt, after a panorama that may lie half printed, and while
// one is asked something. Printers are named by their key.
class PrinterHolds : public QObject {
    Q_OBJECT

public:
    PrinterHolds(PrintDispatcher &dispatcher, PrinterGate &gate) : dispatcher_(dispatcher), gate_(gate) {}

    // A held printer gets no further job until somebody has looked after it. Each hold needs its release.
    void hold(const QString &printer, Obstacle reason);
    void release(const QString &printer, Obstacle reason);
    Obstacle of(const QString &printer) const { return holds_.value(printer).value(0); }

    // Why this printer prints nothing for now, whatever the reason.
    Obstacle of(const PrinterInfo &printer) const;

    // After a panorama that may lie half printed its printer is held until somebody has looked, also after a restart.
    // `reason` is for people. With `known` false it isn't known yet which ones are, and no DS620 gets a job.
    void holdForReview(const QString &printer, const QString &reason);
    void endReview(const QString &printer);
    void setReviewsKnown(bool known);
    QString reviewOf(const QString &printer) const { return reviews_.value(printer); } // the reason, or empty

    // For a question to an idle printer: it gets no job until it is left. False if it has one.
    bool occupy(const QString &printer) { return dispatcher_.occupy(questionTo(printer), printer); }
    void leave(const QString &printer) { dispatcher_.finish(questionTo(printer)); }

signals:
    void changed();
    void reviewNeeded(const QString &printer, const QString &reason); // empty: it is over

private:
    static QString questionTo(const QString &printer) { return "question to " + printer; }

    PrintDispatcher &dispatcher_;
    PrinterGate &gate_;
    QHash<QString, QList<Obstacle>> holds_;
    QHash<QString, QString> reviews_;
    bool reviewsKnown_ = true;
};
