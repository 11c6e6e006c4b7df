/*
 * Keeps the list of photos still being composed and shows them as rows of the queue. A change of
 * the list or of a listed thumbnail emits changed, and the thumbnail's file is removed once its
 * place has gone.
 */
#include "printing/print_places.h"

#include <QtConcurrent>

void PrintPlaces::add(const PrintPlaceRef &place) {
    places_.push_back(place);
    emit changed();
}

// A second release of the same place finds nothing to erase and ends without a signal.
void PrintPlaces::release(PrintPlaceRef place) {
    if (std::erase(places_, place) == 0) return;
    emit changed();
    forgetPhoto(*place);
}

// The worker gets a copy of the path, so the place need not outlive this call.
void PrintPlaces::forgetPhoto(const PrintPlace &place) {
    if (const QString picture = store_.thumbnailPath(place.thumbnail); !picture.isEmpty())
        (void)QtConcurrent::run([picture] { QFile::remove(picture); });
}

QCoro::Task<> PrintPlaces::showPhoto(PrintPlaceRef place, QByteArray photo) {
    co_await store_.load();
    auto shrinking = store_.saveThumbnail(place->id + "-received", photo);
    place->thumbnail = co_await shrinking;
    // The place may have been released during the waits. release then had no new thumbnail to
    // remove, so its file is removed here.
    if (std::find(places_.begin(), places_.end(), place) != places_.end())
        emit changed();
    else // it prints already
        forgetPhoto(*place);
}

PrintPlaceRef PrintPlaces::find(const QString &recordKey) const {
    const auto place = std::find_if(places_.begin(), places_.end(),
                                    [&](const PrintPlaceRef &place) { return place->recordId == recordKey; });
    return place == places_.end() ? nullptr : *place;
}

std::vector<PrintJobRef> PrintPlaces::rows() const {
    std::vector<PrintJobRef> rows;
    for (auto place = places_.rbegin(); place != places_.rend(); ++place) {
        PrintJob row;
        row.id = (*place)->id;
        row.recordId = (*place)->recordId;
        row.title = (*place)->title;
        row.copies = (*place)->copies;
        row.createdAt = (*place)->createdAt;
        row.eventId = (*place)->eventId;
        row.eventName = (*place)->eventName;
        row.photoId = (*place)->photoId;
        row.photoNumber = (*place)->photoNumber;
        row.previewAsset = (*place)->thumbnail;
        row.status = PrintJobStatus::Queued;
        rows.push_back(std::make_shared<PrintJob>(row));
    }
    return rows;
}
