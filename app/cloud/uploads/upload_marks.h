#pragma once

#include "cloud/uploads/cloud_upload.h"
#include "photos/capture_task_store.h"

// Tells the booth's memory of its shots how far their photos are on the way up.
class UploadMarks : public QObject {
    Q_OBJECT

public:
    UploadMarks(CloudUpload &uploads, CaptureTaskStore &shots);

private:
    QCoro::Task<> mark(BatchId batch);

    CloudUpload &uploads_;
    CaptureTaskStore &shots_;
    async::Chain marks_;
};
