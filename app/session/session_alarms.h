#pragma once

#include "printing/print_job.h"
#include "session/session_folder.h"
#include "ui/notice_service.h"

// Tells when a guest's photo can't be kept or a print doesn't come: guests read what helps them, the operator the
// reason.
class SessionAlarms : public QObject {
public:
    SessionAlarms(SessionFolder &folder, EventFolders &folders, NoticeService &notices);

    // "Sent" is not "printed": a guest may be waiting at the printer.
    void hearOfPrint(const PrintJob &job);

private:
    void tell(const QString &guests, const QString &reason);

    NoticeService &notices_;
};
