#pragma once

#include "printing/print_history.h"

#include <QDateTime>

// All prints of one photo, newest first.
struct PrintedPhoto {
    std::vector<PrintJobRef> records;
    QString number; // as people type it: lower case
    QString text;   // all that a search looks at

    const PrintJob &newest() const { return *records.front(); }
    int copies() const; // on paper
};

// The photos of these records, newest first.
std::vector<PrintedPhoto> printedPhotos(const std::vector<PrintJobRef> &records);

// By number, event or template; those that have exactly this number come first.
std::vector<const PrintedPhoto *> searchPhotos(const std::vector<PrintedPhoto> &photos, const QString &query,
                                               size_t most);
// By number alone: exactly this one or, if there is none, all that contain it.
std::vector<const PrintedPhoto *> photosNumbered(const std::vector<PrintedPhoto> &photos, const QString &number);
