#pragma once

#include "cloud/uploads/cloud_upload.h"

// Finds the photos that the upload queue has missed: shot while the cloud was off, of a kind that was chosen later, or
// saved just before the booth died. What counts are the files, so nothing has to be remembered about them.
class UploadBackfill : public QObject {
    Q_OBJECT

public:
    UploadBackfill(CloudUpload &uploads, EventFolders &folders, ObjectStorage &storage, VendorApi &api,
                   const AppConfig &config);

    void runSoon(); // what follows each other makes one search
    QCoro::Task<> run();

signals:
    void ended(); // all that it has found is in the queue

private:
    using Reason = std::tuple<bool, QStringList, QString>; // the cloud's switch, the kinds and the store
    Reason reason() const;
    QCoro::Task<> search();
    QCoro::Task<> add(QList<CloudUpload::Photo> group);

    CloudUpload &uploads_;
    EventFolders &folders_;
    ObjectStorage &storage_;
    VendorApi &api_;
    const AppConfig &config_;
    async::Chain searches_;
    Reason reason_;
    QTimer soon_;
};
