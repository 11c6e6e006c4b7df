/*
 * Groups print records into photos and tells from the history what has printed and what may be
 * ordered again. printedPhotos does the grouping for photoOf and searchablePhotos. searchPhotos
 * and photosNumbered compare texts that searchablePhotos fills in, not printedPhotos, and return
 * pointers into the list they were given, which has to outlive them unchanged. Nothing here writes
 * to the history or keeps state between calls.
 */
#include "printing/printed_photo.h"

#include "photos/place_in_event.h"
#include "printing/inside/kept_document.h"

#include <QFileInfo>

int PrintedPhoto::copies() const {
    int copies = 0;
    for (const PrintJobRef &record : records)
        copies += completedCount(*record);
    return copies;
}

bool PrintedPhoto::isOrdered() const {
    return std::any_of(records.begin(), records.end(), [](const PrintJobRef &record) {
        return !record->isOver() || record->status == PrintJobStatus::Done;
    });
}

// The file's, which stays when its event moves.
static QString nameOf(const QString &path) { return path.sliced(path.lastIndexOf('/') + 1); }

// Whether a printer had one of the jobs in this one's place, also if it failed: the sheet may have come out.
static bool mayHavePrinted(const PrintHistory &history, const PrintJob &job) {
    // Follows the chain of reorders: if B stands for A and C for B, paper tried for C counts for
    // A. The job's own paperAttempted isn't looked at.
    const auto others = history.ofRequest(recordKey(job));
    return std::any_of(others.begin(), others.end(), [&](const PrintJobRef &other) {
        return other->paperAttempted || mayHavePrinted(history, *other);
    });
}

PrintedPhoto photoOf(const PrintHistory &history, const PrintJob &record) {
    std::vector<PrintJobRef> records = history.of(PrintHistory::Subject::Photo, photoKey(record));
    std::erase_if(records, [&](const PrintJobRef &other) { return other->eventId != record.eventId; });
    const std::vector<PrintedPhoto> photos = printedPhotos(records);
    const auto holdsIt = [&](const PrintedPhoto &photo) {
        return std::any_of(photo.records.begin(), photo.records.end(),
                           [&](const PrintJobRef &other) { return recordKey(*other) == recordKey(record); });
    };
    const auto photo = std::find_if(photos.begin(), photos.end(), holdsIt);
    // Empty if the history doesn't hold the record; newest() and key() need at least one record,
    // so they can't be called on that.
    return photo == photos.end() ? PrintedPhoto() : *photo;
}

std::vector<PrintJobRef> printsLike(const PrintHistory &history, const PrintJob &order) {
    std::vector<PrintJobRef> prints = history.of(PrintHistory::Subject::Event, order.eventId);
    // A print without a file can be compared by its photo key alone. One with a file goes by its
    // place in the event, so another file with the same key is left out.
    std::erase_if(prints, [place = placeInEvent(order.photoFile), key = photoKey(order)](const PrintJobRef &print) {
        return print->photoFile.isEmpty() ? photoKey(*print) != key : placeInEvent(print->photoFile) != place;
    });
    return prints;
}

PrintJobRef firstOrderOf(const PrintHistory &history, const QString &eventId, const QString &file) {
    const std::vector<PrintJobRef> records = history.of(PrintHistory::Subject::Event, eventId);
    // Searched from the back, as the history lists the newest first. A record without a submitted
    // profile doesn't count as an order.
    const auto first = std::find_if(records.rbegin(), records.rend(), [&](const PrintJobRef &record) {
        return record->submittedProfile && placeInEvent(record->photoFile) == placeInEvent(file);
    });
    return first == records.rend() ? nullptr : *first;
}

bool canResubmit(const PrintHistory &history, const PrintJob &job) {
    const auto others = history.ofRequest(recordKey(job));
    // A job that took this one's place gives it back only if it is dismissed and could itself be
    // ordered anew. If A failed and B stands for it, A stays blocked while B runs, is done or
    // isn't dismissed. Without such jobs all_of is true.
    const auto isGivenUp = [&](const PrintJobRef &other) {
        return history.isDismissed(recordKey(*other)) && canResubmit(history, *other);
    };
    return job.isOver() && job.status != PrintJobStatus::Done && std::all_of(others.begin(), others.end(), isGivenUp);
}

bool lacksPrint(const PrintHistory &history, const PrintJob &job) {
    // An order lacks its print whatever else the photo has; a photo that was only received no
    // longer does once another record of it is done or under way.
    const bool wasOrdered = job.submittedProfile != nullptr;
    return job.status == PrintJobStatus::Unprinted && canResubmit(history, job) && !mayHavePrinted(history, job) &&
           (wasOrdered || !photoOf(history, job).isOrdered());
}

bool canPrintFrom(const PrintHistoryStore &store, const PrintJob &record) {
    const auto isThere = [](const QString &path) { return !path.isEmpty() && QFileInfo(path).isFile(); };
    return !record.remote && isThere(store.sourcePath(record.srcAsset)) &&
           (record.documentAsset.isEmpty() || isThere(keptDocument(store, record)));
}

PrintJobRef sourceOf(const PrintHistoryStore &store, const PrintedPhoto &photo) {
    const auto source = std::find_if(photo.records.begin(), photo.records.end(),
                                     [&](const PrintJobRef &record) { return canPrintFrom(store, *record); });
    return source == photo.records.end() ? nullptr : *source;
}

std::vector<PrintedPhoto> printedPhotos(const std::vector<PrintJobRef> &records) {
    std::vector<PrintJobRef> newestFirst = records;
    std::stable_sort(newestFirst.begin(), newestFirst.end(),
                     [](const PrintJobRef &a, const PrintJobRef &b) { return a->createdAt > b->createdAt; });
    using Key = std::pair<QString, QString>; // event and photo
    // Going from new to old, each name replaces the one before, so the oldest named file is left.
    QHash<Key, QString> firstNames;
    for (const PrintJobRef &record : newestFirst)
        if (const QString name = nameOf(record->photoFile); !name.isEmpty())
            firstNames[{record->eventId, photoKey(*record)}] = name;
    std::vector<PrintedPhoto> photos;
    // Indexes rather than pointers, since photos moves its elements when it grows.
    QHash<Key, size_t> places;
    for (const PrintJobRef &record : newestFirst) {
        Key key(record->eventId, photoKey(*record));
        const QString name = nameOf(record->photoFile);
        // Records with one photo key and the files a_ai.jpg, a.jpg and, for the oldest, none give
        // two photos: the nameless one gets a.jpg and joins it.
        key.second += '/' + (name.isEmpty() ? firstNames.value(key) : name);
        const auto known = places.constFind(key);
        if (known == places.constEnd()) {
            places.insert(key, photos.size());
            photos.emplace_back();
        }
        photos[known == places.constEnd() ? photos.size() - 1 : *known].records.push_back(record);
    }
    return photos;
}

std::vector<PrintedPhoto> searchablePhotos(const std::vector<PrintJobRef> &records) {
    std::vector<PrintedPhoto> photos = printedPhotos(records);
    for (PrintedPhoto &photo : photos) {
        const PrintJob &newest = photo.newest();
        photo.number = numberText(newest).trimmed().toLower();
        photo.text = QStringList{photo.number, newest.eventName, newest.templateName, newest.title}.join(' ').toLower();
    }
    return photos;
}

std::vector<const PrintedPhoto *> searchPhotos(const std::vector<PrintedPhoto> &photos, const QString &query,
                                               size_t most) {
    const QString wanted = query.trimmed().toLower();
    std::vector<const PrintedPhoto *> exact, others;
    for (const PrintedPhoto &photo : photos) {
        // Exact hits are gathered without a limit, as one may come after many others. With most =
        // 2 and the query 12, the numbers 112, 120, 312, 12 give 12 and 112. An empty query is
        // contained in every text, so it lists the first photos up to most.
        if (!wanted.isEmpty() && photo.number == wanted)
            exact.push_back(&photo);
        else if (others.size() < most && photo.text.contains(wanted))
            others.push_back(&photo);
    }
    exact.insert(exact.end(), others.begin(), others.end());
    if (exact.size() > most) exact.resize(most);
    return exact;
}

std::vector<const PrintedPhoto *> photosNumbered(const std::vector<PrintedPhoto> &photos, const QString &number) {
    const QString wanted = number.trimmed().toLower();
    std::vector<const PrintedPhoto *> exact, similar;
    // Unlike in searchPhotos, a blank number finds nothing.
    if (wanted.isEmpty()) return exact;
    for (const PrintedPhoto &photo : photos) {
        if (photo.number == wanted) exact.push_back(&photo);
        if (photo.number.contains(wanted)) similar.push_back(&photo);
    }
    return exact.empty() ? similar : exact;
}
