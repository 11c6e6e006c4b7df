#pragma once

#include "printing/capture_marks.h"
#include "printing/paper/paper_ledger.h"
#include "printing/printer_choice.h"
#include "shell/application/events.h"

// The printers, their profiles and every print, and the page on which the operator follows them.
struct PrintingRoom {
    PrintingRoom(Core &core, EventsRoom &events);

    // The latest guests' print in the colours that the operator has chosen. The session puts it in.
    std::function<QCoro::Task<FinishedPrint>()> latestPrint;

    PrinterProfileService profiles;
    PrintHistoryStore history;
    PrinterList printers;
    PrinterService service;
    CaptureMarks marks;
    PaperLedger paper;

private:
    void tellOthers(Core &core, EventsRoom &events);
    QCoro::Task<> tellInterrupted(Core &core);

    std::vector<PrintJobRef> interrupted_; // by the booth's last end
};
