#pragma once

#include "base/async.h"

#include <deque>
#include <map>

// Lets one hand-over at a time through to each printer, in the order in which the jobs were given to it, however long
// their preparation takes. Printers do not wait for each other.
class PrinterGate {
public:
    // A job's place in the line. Destroying it lets the next one through.
    class Place {
    public:
        Place(PrinterGate &gate, QString printer);
        ~Place();
        Q_DISABLE_COPY(Place)

        // Ends when it is this job's turn, or when the job is woken to see that it was cancelled.
        QCoro::Task<> wait();
        void wake();

    private:
        friend PrinterGate;
        PrinterGate &gate_;
        QString printer_;
        QPromise<void> turn_;
    };

    // Nothing is handed to a printer while it is unknown what it did with the last job.
    void hold(const QString &printer) { ++lines_[printer].holds; }
    void release(const QString &printer);

private:
    struct Line {
        std::deque<Place *> places;
        int holds = 0;
    };
    void letNextThrough(const QString &printer);

    std::map<QString, Line> lines_;
};
