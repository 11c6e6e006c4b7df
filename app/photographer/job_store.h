#pragma once

#include "base/ledger_queue.h"
#include "photographer/photographer_job.h"

#include <QSet>

// What must not be forgotten of jobs while nobody reads them.
struct JobsInHand {
    QSet<QString> open;            // by their keys; after a crash one may be among them whose record never came
    QHash<QString, QString> files; // which still lie in the inbox, each with the job that took it
};

// Keeps each job in a folder of its own, named by its key, and knows which ones are open: after a season there are tens
// of thousands, and the start must not read them all.
class JobStore {
public:
    explicit JobStore(QString folder);

    QString folderOf(const QString &key) const { return folder_ + "/" + key; }

    // There if the operator has cancelled the job's print.
    QString cancelMarkOf(const QString &key) const { return folderOf(key) + "/print_cancelled"; }

    // For photos that are on their way here.
    QString incomingFolder() const { return folder_ + "/incoming"; }
    QCoro::Task<> clearIncoming(); // before the first of them comes

    // Nothing if there is no such job; throws if its record is damaged.
    QCoro::Task<std::optional<JobDocument>> read(QString key);

    // Ends when it is safe on the disk.
    QCoro::Task<> save(JobDocument document);

    QCoro::Task<JobsInHand> inHand();
    // Before its first save(), so that no job is ever lost; later for files that bring the same photos once more.
    QCoro::Task<> open(QString key, QStringList files);
    // When it is over. Files that can't be moved out of the inbox stay with it.
    QCoro::Task<> close(QString key, QStringList left);

private:
    QCoro::Task<> note(QString key, bool isOpen, QStringList files);

    const QString folder_;
    LedgerQueue<JobsInHand> ledger_;
};

// The booth's own copies of photos and prints, those of the oldest jobs first, go until the disk isn't short any more,
// as far as the jobs are over and all is safe in their events. The jobs stay known, or a photo that is delivered once
// more would print again. Blocking.
void removeOldPictures(const QString &folder, const std::function<bool()> &isShort);
