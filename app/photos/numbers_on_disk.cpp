/*
 * Rebuilds the number sequences from the events' folders below the roots. In each folder the batch
 * records go first, because they tell which photo has a number. The file names then add only those
 * numbers that their sequence doesn't have yet, so the two steps must not change places.
 */
#include "photos/numbers_on_disk.h"

#include "photos/photo_records.h"

#include <QDirIterator>

namespace {

void addBatch(NumberSequences &sequences, const QString &eventId, const BatchId &batch, const BatchRecord &record) {
    const QStringList indexes = record.json()["photoNumbers"].toObject().keys();
    for (const QString &index : indexes) {
        const auto photo = record.photo(index.toInt());
        if (!photo) continue;
        // The prefix of the number chooses the sequence, so one batch can add to several.
        NumberSequence &sequence = sequences[PhotoNumberAllocator::scopeOf(eventId, prefixOfNumber(photo->number))];
        sequence.add(PhotoNumberAllocator::keyOf("source-photo:" + batch + ":" + index),
                     {photo->id, photo->number, eventId});
    }
}

void addRecords(NumberSequences &sequences, const QString &eventId, const QString &folder) {
    const QStringList records = QDir(folder + "/.batches").entryList({"*.json"}, QDir::Files);
    for (const QString &file : records) {
        // Without ".json", five characters, the file's name is the batch's id.
        const BatchId batch = file.chopped(5);
        try {
            if (const auto record = readBatchRecord(folder, batch)) addBatch(sequences, eventId, batch, *record);
        } catch (const std::exception &) { // the files' names still tell its numbers
        }
    }
}

// Whose a number is that only a name tells, nobody knows but the JPEG file.
void addNames(NumberSequences &sequences, const QString &eventId, const QString &folder) {
    QDirIterator photos(folder, QDir::Files, QDirIterator::Subdirectories);
    while (photos.hasNext()) {
        photos.next();
        const auto name = PhotoName::parse(photos.fileName());
        if (!name) continue;
        const QString prefix = prefixOfNumber(name->number);
        // A number without a prefix belongs to the sequence that has the event's id alone as its
        // key.
        NumberSequence &sequence =
            sequences[prefix.isEmpty() ? eventId : PhotoNumberAllocator::scopeOf(eventId, prefix)];
        // The number may have come from a record or from another file with the same number. An
        // entry from a record knows the photo's id, which one made here leaves empty.
        if (!sequence.taken.contains(name->number))
            sequence.add(PhotoNumberAllocator::keyOf("file:" + name->number), {{}, name->number, eventId});
    }
}

} // namespace

NumberSequences numbersOnDisk(const QStringList &roots) {
    NumberSequences sequences;
    for (const QString &root : roots) {
        QDirIterator folders(root, QDir::Dirs | QDir::NoDotAndDotDot);
        while (folders.hasNext()) {
            const QString folder = folders.next();
            const auto manifest = readEventManifest(folder);
            // A folder without a manifest can't be matched to an event, so its files give no
            // numbers.
            if (!manifest) continue;
            addRecords(sequences, manifest->eventId, folder);
            addNames(sequences, manifest->eventId, folder);
        }
    }
    return sequences;
}
