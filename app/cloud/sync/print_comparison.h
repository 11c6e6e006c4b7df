#pragma once

#include "printing/print_job.h"

#include <QJsonArray>

// What the server has of an event's prints, and which records that stands for: a record that is the same object as the
// last time needs no new digest. Used by one worker at a time.
struct KnownPrints {
    bool isLoaded = false, isReported = false; // reported: once at least
    qint64 revision = 0;                       // of the other booths' records
    QHash<QString, QString> digests;           // by record, as the server has them
    QHash<QString, std::pair<PrintJobRef, QString>> compared;
};

// What it doesn't have yet.
struct PrintNews {
    QJsonArray records;
    QHash<QString, QString> digests; // of all
    int completedCopies = 0;
    bool isReported = false;
    qint64 revision = 0;
};
PrintNews comparePrints(KnownPrints &known, const QString &file, const std::vector<PrintJobRef> &jobs);

// After the server has taken the news, or told news of its own.
void rememberPrints(KnownPrints &known, const QString &file, const PrintNews &news);

// A print as the store's booths tell each other, without the files and settings of this one.
QJsonObject toSharedPrint(const PrintJob &job);
// Nothing if it can't be read.
std::optional<PrintJob> fromSharedPrint(const QJsonObject &record, const QString &eventId, const QString &eventName);
