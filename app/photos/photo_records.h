#pragma once

#include "photos/photo_names.h"
#include "photos/photo_number.h"

#include <QJsonObject>
#include <functional>

// The small files beside the photos that tie them to their event. Reading takes whatever is there: a record that is
// missing or damaged reads as nothing. Writing blocks and throws; call it in a worker.

// FOLDER/event.json: whose photos these are.
struct EventManifest {
    QString eventId;
    QString eventName; // when the folder was made
    bool operator==(const EventManifest &) const = default;
};

std::optional<EventManifest> readEventManifest(const QString &folder);
void writeEventManifest(const QString &folder, const EventManifest &manifest);

// FOLDER/.photo-info/NAME.json, beside each photo that has a number.
struct PhotoInfo {
    QString number;
    BatchId batch;
    std::optional<PhotoKind> kind;
    int index = 0;        // place in the batch, from 1
    QString sourceNumber; // of the photo this one was made from
    QString originalName; // in the camera, or before the import
    QString variant;

    // Only of composites in their event's composite folder.
    bool isEventComposite = false;
    QString eventId, groupFolder, templateId, identityKey;
    QString design;                   // the digest of what keepDesign() has written
    QString printNumber;              // the one inside the JPEG file
    std::optional<qint64> capturedAt; // ms since the epoch

    bool operator==(const PhotoInfo &) const = default;
};

QString photoInfoFile(const QString &photo);

// Where a photo goes: under its number, unless that name belongs to another one. Numbers may get lost, and people copy
// files about. `isMine` looks at the file that has the name.
QString choosePath(const QString &numbered, const QString &plain, const std::function<bool(const QString &)> &isMine);
std::optional<PhotoInfo> readPhotoInfo(const QString &photo);
QByteArray toJson(const PhotoInfo &info);

// The template as it was when the print was made, since people change theirs for the next event. An event's prints
// share few of them, so that each lies beside them once. keepDesign() gives the digest to find it by.
QString keepDesign(const QString &folder, const QJsonObject &design);
QJsonObject designOfPrint(const QString &print); // empty if it isn't known

// The name that people see: the photo's number, where it has one.
QString displayNameOf(const QString &photo);

// The batch of an imported print, if its record proves that it belongs there.
std::optional<BatchId> importedCompositeBatch(const QString &photo, const QString &eventId, const QString &groupFolder);

// What the photo's record says, or else its name.
std::optional<BatchId> batchOfPhoto(const QString &photo);
std::optional<int> originalIndexInBatch(const QString &photo, const BatchId &batch);

// FOLDER/.batches/BATCH.json: the numbers of a batch's photos. Other writers keep facts of their own in it, so it is
// always changed as a whole.
class BatchRecord {
public:
    struct Photo {
        QString id, number;
        QString originalName;
        QString cameraSuffix; // the last four digits of the name in the camera
    };

    BatchRecord() = default;
    explicit BatchRecord(QJsonObject json) : json_(std::move(json)) {}
    const QJsonObject &json() const { return json_; }

    // 4 today; older forms are still read. 0: no numbers yet.
    int version() const;
    QString text(const char *key) const { return json_[QLatin1String(key)].toString(); }
    std::optional<Photo> photo(int index) const;
    QString sourceNumber(int index) const;                                    // of this photo; empty if unknown
    std::optional<PhotoNumber> compositeNumber(const QString &eventId) const; // what a print of the batch carries

    // It lacks photos: earlier ones after a damage, or one that came while it couldn't be written.
    bool isPartial() const { return json_["isPartial"].toBool(); }

    void setPhoto(int index, const Photo &photo, const QString &numberSource);
    void setFacts(const QJsonObject &facts);

private:
    QJsonObject json_;
};

QString batchRecordFile(const QString &folder, const BatchId &batch);

// Nothing if there is none. Throws if it can't be read, with this code if that is for good: whoever would write it anew
// must not lose the numbers in it.
inline const QString damagedRecord = QStringLiteral("damaged_record");
std::optional<BatchRecord> readBatchRecord(const QString &folder, const BatchId &batch);

// What an event's print is known by, also one that can't carry its number inside. Its id is empty where that one's
// batch has no record any more.
std::optional<PhotoNumber> numberOfPrint(const QString &print);
