#pragma once

#include "events/event.h"

// What the recycle bin knows of one deleted event. Each lies in a folder of its own, with the files that were moved
// there. All of this blocks and throws: call it in a worker.

struct RecycledFile {
    QString original, stored; // full paths: where it was, and where it lies in the bin
    bool operator==(const RecycledFile &) const = default;
};

struct RecycleRecord {
    Event event;
    bool movesFiles = false; // the operator wanted them in the bin
    qint64 deletedAt = 0;    // ms since the epoch
    QList<RecycledFile> files = {};
    QString folder = {};
    QString problem = {}; // why it can't be read; then only `folder` tells which one it is

    bool operator==(const RecycleRecord &) const = default;
    bool holdsFiles() const; // some are still in the bin
};

QString recycleBinFolder(const QString &dataFolder);

// Makes the record's folder, or writes a record anew that has one. It is on the disk when this returns.
void writeRecycleRecord(const QString &bin, RecycleRecord &record);

// Those that were not restored yet, the latest deletion first; of one event, or of all.
QList<RecycleRecord> readRecycleRecords(const QString &bin, const QString &eventId = {});

// Its event is back.
void closeRecycleRecord(const RecycleRecord &record);
