/*
 * Asks the server how many videos the album's events have and keeps the events that have some.
 * Requests go through count(), which lets one run at a time by loading_, and countNow() fills in
 * the results. counted_ holds the number of album events at the start of a count; the album's
 * signal and the end of a count compare with it. An open wall belongs to this model until
 * closeWall().
 */
#include "cloud/blessings/blessing_card_model.h"

#include <QPointer>

BlessingCardModel::BlessingCardModel(BlessingVideos &videos, const CloudAlbum &album, const EventService &events)
    : server_(videos), album_(album), known_(events) {
    connect(&album_, &CloudAlbum::changed, this, [this] {
        if (album_.events().size() != counted_) count();
    });
    count();
}

void BlessingCardModel::refresh() {
    server_.retryNow();
    count();
}

void BlessingCardModel::count() {
    if (loading_) return; // it looks again at its end
    counted_ = album_.events().size();
    loading_ = true;
    emit changed();
    async::detach(this, countNow(), [](const Problem &) {});
}

QCoro::Task<> BlessingCardModel::countNow() {
    const QPointer self = this;
    QStringList ids;
    for (const BlessedEvent &event : albumEvents())
        ids << event.id;
    auto counting = server_.count(ids);
    const BlessingVideos::Counts counts = co_await counting;
    // The model may have been destroyed during the wait.
    if (!self) co_return;
    events_.clear();
    videos_ = 0;
    // The album is read anew, as it may have changed during the wait; an event that was not asked
    // about gets 0 here and drops out.
    for (BlessedEvent event : albumEvents()) {
        event.videos = counts.videos.value(event.id);
        videos_ += event.videos;
        if (event.videos > 0) events_ << event;
    }
    incomplete_ = counts.unread > 0;
    loading_ = false;
    emit changed();
    // A change during the wait was turned away by loading_: with 3 events at the start and 4 now,
    // this starts another count.
    if (album_.events().size() != counted_) count();
}

// Each once: an event may have folders on several disks.
QList<BlessedEvent> BlessingCardModel::albumEvents() const {
    QList<BlessedEvent> events;
    QSet<QString> seen;
    for (const AlbumEvent &event : album_.events()) {
        const QString &id = event.event.eventId;
        if (id.isEmpty() || seen.contains(id)) continue;
        seen << id;
        const Event *const known = known_.find(id);
        events << BlessedEvent{id, known ? known->name : event.event.eventName,
                               event.date.toString("yyyy-MM-dd HH:mm")};
    }
    return events;
}

void BlessingCardModel::openWall(int event) {
    const BlessedEvent &opened = events_.at(event);
    wall_ = std::make_unique<BlessingWallModel>(server_, opened.id, opened.name.isEmpty() ? opened.time : opened.name);
    emit wallChanged();
}

void BlessingCardModel::closeWall() {
    if (!wall_) return;
    // Released first, so that wall() is already null when the signal reaches the dialog.
    BlessingWallModel *const closed = wall_.release();
    emit wallChanged();
    closed->deleteLater(); // after its dialog
}
