#pragma once

#include "cloud/uploads/cloud_upload.h"

// Looks every half minute whether the net or a pulled disk is back. What has failed because of them goes up then, and
// nobody needs to press a button.
class UploadWatch : public QObject {
    Q_OBJECT

public:
    UploadWatch(CloudUpload &uploads, ObjectStorage &storage, const VendorApi &api);

private:
    QCoro::Task<> look();
    QCoro::Task<> retryWhatIsBack();

    CloudUpload &uploads_;
    ObjectStorage &storage_;
    const VendorApi &api_;
    QTimer everyHalfMinute_;
};
