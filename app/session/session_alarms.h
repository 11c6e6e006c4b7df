#pragma once

#include "core/locale_service.h"
#include "printing/print_job.h"
#include "session/session_folder.h"
#include "ui/notice_service.h"

// Tells when a guest's photo can't be taken or kept, or a print doesn't come: guests read what helps them, the operator
// the reason.
class SessionAlarms : public QObject {
public:
    SessionAlarms(SessionFolder &folder, EventFolders &folders, NoticeService &notices, const LocaleService &locale);

    void hearOfShot(const QString &reason);  // the guest reads of it on the page
    void hearOfVideo(const QString &reason); // why it is held; empty: it is saved now
    void hearOfLostVideo(const Problem &problem, bool atStart);
    void hearOfCard() { tellOperator("alarm_card_refuses"); } // photos get no safety copy any more

    // "Sent" is not "printed". The operator hears of it whoever ordered, a guest who may be waiting at the printer,
    // too.
    void hearOfPrint(const PrintJob &job);

private:
    void tellGuests(const QString &key);
    void tellOperator(const QString &key, const QVariantMap &values = {});

    NoticeService &notices_;
    const LocaleService &locale_;
};
