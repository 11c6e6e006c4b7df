#include "session/session_alarms.h"

static const QString unsaved = "unsaved photos";

SessionAlarms::SessionAlarms(SessionFolder &folder, EventFolders &folders, NoticeService &notices) : notices_(notices) {
    connect(&folder, &SessionFolder::heldChanged, this, [this, &folders](int photos) {
        const QString problem = photos ? QString("%1 张照片还未保存，请勿关机").arg(photos) : QString();
        folders.setProblem(EventFolders::Unsaved, problem);
        if (!photos) notices_.warn(unsaved, {});
    });
    connect(&folder, &SessionFolder::photoHeld, this, [this](const QString &reason) {
        tellGuests("notice_photo_unsaved");
        notices_.warn(unsaved, "照片暂时无法保存，请勿关机，系统会自动重试：" + reason);
    });
    connect(&folder, &SessionFolder::photoLost, this, [this] {
        tellGuests("notice_photo_unsaved");
        tellOperator("未保存的照片过多，最早的一张已丢失，请立即检查磁盘");
    });
}

void SessionAlarms::hearOfShot(const QString &reason) { notices_.warn("camera", "拍照失败：" + reason); }

void SessionAlarms::hearOfPrint(const PrintJob &job) {
    if (job.status != PrintJobStatus::Error || !job.paperAttempted) return;
    if (originOf(job.sessionRef) != PrintOrigin::Guest) return;
    tellGuests("notice_print_incomplete");
    tellOperator("照片没有打印完成：" + job.outputMessage);
}

void SessionAlarms::tellGuests(const QString &key) {
    notices_.tellGuests(key, NoticeService::Problem, std::chrono::seconds(10));
}

void SessionAlarms::tellOperator(const QString &reason) {
    notices_.show(reason, NoticeService::Problem, std::chrono::seconds(10));
}
