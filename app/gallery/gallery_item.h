#pragma once

#include "photos/gallery_sidecars.h"

#include <memory>
#include <vector>

// One finished print of an event, as its files tell it.
struct GalleryItem {
    QString folder, name; // of the file; a folder's text is shared by its prints
    QString title;        // the print's number, or the day and time of an old one that has none
    QString eventId, templateId;
    QString sourceNumber, printNumber;
    BatchId batch;
    QString groupFolder; // where the photos of its batch lie
    qint64 time = 0;     // ms since the epoch: when it was taken
    qint64 changed = 0;  // the same of the file
    qint64 size = 0;
    int printCount = 0;
    int number = -1, numberInPrint = -1; // the digits of title and print number, for searching and sorting; -1: none
    bool isImported = false;
    bool isCopy = false; // lies beside its batch's photos, and is shown only when the event's own print is gone
    std::shared_ptr<const PrintReference> jobs; // of a photographer's print, which the print history counts

    QString path() const { return folder + "/" + name; }
    bool operator==(const GalleryItem &other) const;
};

// A change makes a new one, so everybody may hold them.
using GalleryItemRef = std::shared_ptr<const GalleryItem>;
using GalleryItems = std::vector<GalleryItemRef>;

// The digits of a title such as D0007.jpg, or of a print's number such as 0007; -1 if there are none.
int digitsIn(const QString &text);

// Whether a number that somebody reads from a print finds it: "7" and "0007" find D0007, "d0007" finds it as well.
bool matchesNumber(const GalleryItem &item, const QString &query);

// "NumberAsc" and "NumberDesc" go by the title's number, "PrintAsc" by the one inside the print, each event for itself;
// what has no number comes last, and equal ones newest first.
enum class GalleryOrder { NumberAsc, NumberDesc, PrintAsc, Newest };
bool comesBefore(const GalleryItem &a, const GalleryItem &b, GalleryOrder order);

QString photoSizeLabel(qint64 bytes); // "1.5 MB"

// What a print record says that was ordered for this file.
QString printRefOf(const QString &path);
