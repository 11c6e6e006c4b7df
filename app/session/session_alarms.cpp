/*
 * Turns trouble with photos, videos and prints into notices, with texts looked up by key in the
 * locale service. The constructor ties the folder's signals to them once, while the hearOf methods
 * are called with what has happened. Passing notices go through the two tell helpers and last ten
 * seconds; standing warnings are kept under a name and get an empty text once the trouble is over.
 */
#include "session/session_alarms.h"

static const QString unsaved = "unsaved photos";

SessionAlarms::SessionAlarms(SessionFolder &folder, EventFolders &folders, NoticeService &notices,
                             const LocaleService &locale)
    : notices_(notices), locale_(locale) {
    // The connection holds `folders` by reference, so that must live as long as this object and
    // the folder do.
    connect(&folder, &SessionFolder::heldChanged, this, [this, &folders](int photos) {
        const QString problem = photos ? locale_.text("alarm_photos_unsaved", {{"count", photos}}) : QString();
        folders.setProblem(EventFolders::Unsaved, problem);
        if (!photos) notices_.warn(unsaved, {});
    });
    connect(&folder, &SessionFolder::photoHeld, this, [this](const QString &reason) {
        tellGuests("notice_photo_unsaved");
        notices_.warn(unsaved, locale_.text("alarm_photo_unsaved", {{"reason", reason}}));
    });
    connect(&folder, &SessionFolder::photoLost, this, [this] {
        tellGuests("notice_photo_unsaved");
        tellOperator("alarm_photo_lost");
    });
}

void SessionAlarms::hearOfShot(const QString &reason) {
    notices_.warn("camera", locale_.text("alarm_shot_failed", {{"reason", reason}}));
}

void SessionAlarms::hearOfVideo(const QString &reason) {
    notices_.warn("video", reason.isEmpty() ? QString() : locale_.text("alarm_video_unsaved", {{"reason", reason}}));
}

void SessionAlarms::hearOfLostVideo(const Problem &problem, bool atStart) {
    notices_.problem(
        locale_.text(atStart ? "alarm_video_not_started" : "alarm_video_lost", {{"reason", problem.text()}}));
}

void SessionAlarms::hearOfPrint(const PrintJob &job) {
    const PrintOrigin origin = originOf(job.sessionRef);
    // What no printer had is told where it was ordered, and so is each test. A photographer isn't at the booth.
    const bool isUnheard = job.paperAttempted || (origin == PrintOrigin::Photographer && job.reprintOf.isEmpty());
    // A guest's job that failed after paper was attempted goes on to both notices; the same job
    // without paper stops here. A photographer's first print goes on even without paper, a reprint
    // doesn't.
    if (job.status != PrintJobStatus::Error || !isUnheard || origin == PrintOrigin::TestPage) return;
    if (origin == PrintOrigin::Guest) tellGuests("notice_print_incomplete");
    tellOperator("alarm_print_incomplete", {{"reason", job.outputMessage}});
}

void SessionAlarms::tellGuests(const QString &key) {
    notices_.tellGuests(key, NoticeService::Problem, std::chrono::seconds(10));
}

void SessionAlarms::tellOperator(const QString &key, const QVariantMap &values) {
    notices_.show(locale_.text(key, values), NoticeService::Problem, std::chrono::seconds(10));
}
