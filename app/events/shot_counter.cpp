/*
 * Adds one to an event's shots for each new original that is saved, and on recount() replaces the
 * counts by those found in the folders.
 */
#include "events/shot_counter.h"

ShotCounter::ShotCounter(EventService &events, EventFolders &folders, PhotoArchive &archive)
    : events_(events), folders_(folders) {
    connect(&archive, &PhotoArchive::photoSaved, this, [this](const SavedPhoto &photo) {
        if (photo.isNew && photo.kind == PhotoKind::Original) events_.countShot(photo.group.event.eventId);
    });
}

QCoro::Task<> ShotCounter::recount() {
    isOutdated_ = true;
    return counting_.run([this] { return recountAll(); });
}

QCoro::Task<> ShotCounter::recountAll() {
    // The flag is cleared before counting, so a recount() asked for meanwhile sets it again and
    // brings one more pass.
    while (std::exchange(isOutdated_, false)) {
        auto counting = recountOnce();
        co_await counting;
    }
}

QCoro::Task<> ShotCounter::recountOnce() {
    co_await events_.load();
    QHash<QString, qint64> before;
    for (const Event &event : events_.events())
        before[event.id] = event.shotCount;
    auto counting = folders_.countShots();
    EventFolders::ShotCounts counts = co_await counting;
    counts.ofEvent.removeIf([&](QHash<QString, qint64>::iterator count) {
        const Event *const event = events_.find(count.key());
        if (!event) return true;
        const bool hasNewPhoto = event->shotCount != before.value(event->id); // a guest's, which came meanwhile
        // With a disk away, 8 found of 12 known is dropped, while 15 is taken.
        return hasNewPhoto || (!counts.isComplete && *count < event->shotCount);
    });
    events_.setShotCounts(counts.ofEvent);
}
