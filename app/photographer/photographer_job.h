#pragma once

#include "photos/photo_search.h"

#include <QDateTime>
#include <QJsonObject>
#include <QStringList>
#include <optional>

// The road on which a photographer's photo comes in.
enum class PhotographerSource { Lan, Cloud, Folder };
QString photographerSourceKey(PhotographerSource source);         // "lan"
PhotographerSource photographerSourceFromKey(const QString &key); // Folder for what it doesn't know

// One photo of a photographer with its wishes, or several that belong on one print. An empty text is none.
struct PhotographerJob {
    QString id; // the photographer's own: the same one again is the same photo
    QString reprintOf;
    QString originalName;                       // in the camera
    QString photoId, photoNumber, sourceNumber; // reserved before the photo came
    QString eventId;                            // empty: the guests' event
    PhotographerSource source = PhotographerSource::Folder;
    QStringList photos; // paths
    int printCount = 1;
    QString templateId, orientation;
    std::optional<int> width, height;
    QDateTime receivedAt;
    QJsonObject settings; // see JobSettings; none before the booth has taken it

    int copies() const { return std::clamp(printCount, 0, 99); }
    bool operator==(const PhotographerJob &) const = default;
};

// How far a job has come. Each step is on the disk before the next one begins.
enum class JobPhase {
    Received,
    Processed,
    AwaitingRetouch,
    Composed,
    Saved,
    PrintDispatching,
    PrintQueued,
    Done,
    NeedsPrintReview, // the booth ended while the print was being ordered: only a person can tell if it came out
};
QString jobPhaseKey(JobPhase phase);

// A job as it lies on the disk, with everything that was made of it.
struct JobDocument {
    QString key;               // see jobKey()
    PhotographerJob job;       // with the booth's own copies of the photos
    PhotographerJob delivered; // as it came
    JobPhase phase = JobPhase::Received;

    QString folder, batch; // of its photos in the event; empty without an event
    int numberingVersion = 0;
    QString photoId, photoNumber, sourceNumber, compositeNumber;

    QString reprintSourceKey; // the job whose print this one repeats
    QStringList processed;    // the retouched photos
    QJsonObject design;       // the chosen template; none: the photo itself is printed
    bool isDesignChosen = false;
    QString composite, albumPath;
    int archiveVersion = 0; // 1: the event has all its photos
    QStringList digests;    // of the delivered photos, once the booth's own copies had to make room
    QString printJobId;
    QString error; // of the last try

    QString print() const; // the album's, when the booth's own copy had to make room

    bool isOver() const { return phase == JobPhase::Done || phase == JobPhase::NeedsPrintReview; }
    QString name() const; // for people: the number on the print, or the file's name
};

// Both throw when the record can't be used.
PhotographerJob photographerJobFromJson(const QJsonObject &object);
JobDocument jobDocumentFromJson(const QJsonObject &object);
QJsonObject toJson(const PhotographerJob &job);
QJsonObject toJson(const JobDocument &document);

// The same id at two events makes two jobs.
QString jobKey(const QString &eventId, const QString &id);

// The batch of its photos in the event. One that is sent to the booth can have its number before it comes.
QString batchOfUpload(const QString &eventId, const QString &id);

// The inbox that a file lies in; empty if it lies in none.
QString inboxOf(const QString &file);
