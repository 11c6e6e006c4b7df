#pragma once

#include "printing/panorama/panorama_status.h"

// What stays of one panorama on the disk: its picture, the order, how it stands and everything that tintpress said.
// All calls block.
class PanoramaFolder {
public:
    static QString newJobId();
    PanoramaFolder(const QString &root, const QString &jobId); // throws for an id of any other form

    QString picture() const { return path_ + "/source.image"; }
    QString cancelFile() const { return path_ + "/cancel"; } // its mere existence stops tintpress

    void create(const QByteArray &picture, QJsonObject request) const;
    void write(const PanoramaStatus &status) const;
    void note(QJsonObject event) const;
    void cancel() const;
    bool isCancelled() const { return QFile::exists(cancelFile()); }

    QJsonObject request() const; // empty if there is none
    std::optional<PanoramaStatus> status() const;

private:
    QString path_;
};
