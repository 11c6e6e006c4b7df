#pragma once

#include "base/ledger_queue.h"
#include "photographer/photographer_job.h"

#include <QSet>

// Keeps each job in a folder of its own, named by its key, and knows which ones are open: after a season there are tens
// of thousands, and the start must not read them all.
class JobStore {
public:
    explicit JobStore(QString folder);

    QString folderOf(const QString &key) const { return folder_ + "/" + key; }

    // For photos that are on their way here.
    QString incomingFolder() const { return folder_ + "/incoming"; }
    QCoro::Task<> clearIncoming(); // before the first of them comes

    // Nothing if there is no such job; throws if its record is damaged.
    QCoro::Task<std::optional<JobDocument>> read(QString key);

    // Ends when it is safe on the disk.
    QCoro::Task<> save(JobDocument document);

    // By their keys. One whose record never reached the disk is among them, until it is forgotten.
    QCoro::Task<QStringList> open();
    QCoro::Task<> forget(QString key);

private:
    using OpenJobs = QSet<QString>;
    QCoro::Task<> note(QString key, bool isOpen);

    const QString folder_;
    LedgerQueue<OpenJobs> ledger_;
    OpenJobs known_; // to be noted as open
};
