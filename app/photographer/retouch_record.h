#pragma once

#include "photographer/photographer_job.h"

// What a retouching program has of one job, and what it has brought back. Paths; an empty text is none.
struct RetouchRecord {
    struct Part {          // a photo
        QString stem;      // of the file that the program gets; its own ones begin with it
        QString cacheStem; // of the booth's files
        QString source, exported;
        QString returned;       // the booth's copy of the retouched photo
        QString externalReturn; // the program's file
    };
    QString key;
    PhotographerJob job;
    QString outDir; // where the photos come back
    QList<Part> parts;
    QString error;         // why the retouched photos couldn't be used yet
    QDateTime completedAt; // they are back

    bool isBack() const;
};

RetouchRecord retouchRecordFromJson(const QJsonObject &object); // throws if it can't be used
QJsonObject toJson(const RetouchRecord &record);

// Whether a retouched file belongs to the photo that went out under this name: programs add "_edited", "-1" or " (2)".
bool isRetouched(const QString &file, const QString &stem);
