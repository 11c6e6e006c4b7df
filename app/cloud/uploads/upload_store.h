#pragma once

#include "base/ledger_queue.h"
#include "cloud/uploads/upload_list.h"

// The uploads on the disk: upload_queue.json, with a log beside it, so that a photo's way costs a line and not the
// file.
class UploadStore {
public:
    explicit UploadStore(const QString &dataFolder) : path_(dataFolder + "/upload_queue.json") {}

    // Throws if the file and its backup are damaged; both stay as they are then. Who `startsAnew` has read that: the
    // file is set aside.
    QCoro::Task<UploadList> load(bool startsAnew);

    QCoro::Task<> write(QList<UploadTaskRef> changed);
    QCoro::Task<> fold(); // the log into the file, if that is worth it; nobody waits for it

private:
    const QString path_;
    std::unique_ptr<LedgerQueue<UploadList>> ledger_;
};
