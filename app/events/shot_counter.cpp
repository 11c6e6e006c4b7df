#include "events/shot_counter.h"

ShotCounter::ShotCounter(EventService &events, EventFolders &folders, PhotoArchive &archive)
    : events_(events), folders_(folders) {
    connect(&archive, &PhotoArchive::photoSaved, this, [this](const SavedPhoto &photo) {
        if (photo.isNew && photo.kind == PhotoKind::Original) events_.countShot(photo.group.event.eventId);
    });
}

QCoro::Task<> ShotCounter::recount() {
    co_await events_.load();
    QHash<QString, qint64> before;
    for (const Event &event : events_.events())
        before[event.id] = event.shotCount;
    QHash<QString, qint64> counts = co_await folders_.countShots();
    counts.removeIf([&](QHash<QString, qint64>::iterator count) { // a guest's photo came meanwhile
        const Event *const event = events_.find(count.key());
        return event && event->shotCount != before.value(event->id);
    });
    events_.setShotCounts(counts);
}
