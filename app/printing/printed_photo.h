#pragma once

#include "printing/print_history_store.h"

// All prints of one photo, newest first. What a list shows of a photo and what a button prints of it comes from here.
// A guest's print and its version by the AI share their number, and are two by their files. A record that names no file
// belongs to the first that was printed.
struct PrintedPhoto {
    std::vector<PrintJobRef> records;
    QString number, text; // for a search: as people type it, and all that it looks at; in lower case

    const PrintJob &newest() const { return *records.front(); }
    QString key() const { return recordKey(*records.back()); } // the same when it has printed again
    int copies() const;                                        // on paper
    bool isOrdered() const;                                    // it has printed, or is going to
};

// The photo of a record.
PrintedPhoto photoOf(const PrintHistory &history, const PrintJob &record);

// The prints of an order's photo, newest first: of its file, whose event's folder may have moved since, and those with
// its number from before there was a file.
std::vector<PrintJobRef> printsLike(const PrintHistory &history, const PrintJob &order);

// The first order of a file's print, which knows how it is meant. Null if there was none.
PrintJobRef firstOrderOf(const PrintHistory &history, const QString &eventId, const QString &file);

// Whether a job that ended without a print can be ordered anew. That works once, then the new job stands for it; a
// failed one that the operator has taken off the list gives the place back.
bool canResubmit(const PrintHistory &history, const PrintJob &job);

// Whether no printer ever had it: a photo that was only received, or one that waited when the booth ended, and that
// nobody has ordered since.
bool lacksPrint(const PrintHistory &history, const PrintJob &job);

// The newest record from which more copies can be printed: its picture is on this machine. Null if there is none.
PrintJobRef sourceOf(const PrintHistoryStore &store, const PrintedPhoto &photo);
bool canPrintFrom(const PrintHistoryStore &store, const PrintJob &record);

// The photos of these records, newest first.
std::vector<PrintedPhoto> printedPhotos(const std::vector<PrintJobRef> &records);
std::vector<PrintedPhoto> searchablePhotos(const std::vector<PrintJobRef> &records); // with their texts

// By number, event or template; those that have exactly this number come first.
std::vector<const PrintedPhoto *> searchPhotos(const std::vector<PrintedPhoto> &photos, const QString &query,
                                               size_t most);
// By number alone: exactly this one or, if there is none, all that contain it.
std::vector<const PrintedPhoto *> photosNumbered(const std::vector<PrintedPhoto> &photos, const QString &number);
