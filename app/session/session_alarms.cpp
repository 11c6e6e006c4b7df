#include "session/session_alarms.h"

SessionAlarms::SessionAlarms(SessionFolder &folder, EventFolders &folders, NoticeService &notices) : notices_(notices) {
    connect(&folder, &SessionFolder::heldChanged, this, [&folders](int photos) {
        const QString problem = photos ? QString("%1 张照片还未保存，请勿关机").arg(photos) : QString();
        folders.setProblem(EventFolders::Unsaved, problem);
    });
    const QString unsaved = "notice_photo_unsaved";
    connect(&folder, &SessionFolder::photoHeld, this, [this, unsaved](const QString &reason) {
        tell(unsaved, "照片暂时无法保存，请勿关机，系统会自动重试：" + reason);
    });
    connect(&folder, &SessionFolder::photoLost, this,
            [this, unsaved] { tell(unsaved, "未保存的照片过多，最早的一张已丢失，请立即检查磁盘"); });
}

void SessionAlarms::hearOfPrint(const PrintJob &job) {
    if (job.status != PrintJobStatus::Error || !job.paperAttempted) return;
    if (originOf(job.sessionRef) != PrintOrigin::Guest) return;
    tell("notice_print_incomplete", "照片没有打印完成：" + job.outputMessage);
}

void SessionAlarms::tell(const QString &guests, const QString &reason) {
    notices_.tellGuests(guests, NoticeService::Problem, std::chrono::seconds(10));
    notices_.show(reason, NoticeService::Problem, std::chrono::seconds(10));
}
