#pragma once

#include "base/ledger_queue.h"
#include "base/once.h"
#include "printing/print_history.h"

#include <QObject>
#include <QTimer>

// Where panoramas are kept, seen from the history's folder.
inline constexpr const char *panoramasBeside = "../dnp-ds620-jobs";

// While the disk is nearly full the pictures of the oldest prints go, except those that are still to be printed.
// Records and thumbnails stay. Blocks.
void removeOldPrints(const QString &folder, const PrintHistory &history, const QDateTime &now,
                     const std::function<qint64()> &freeBytes);

// Keeps every print record on the disk, with the pictures needed to see and repeat the print. What it shows is in
// memory; a change is there at once and ends when it is safe on the disk.
class PrintHistoryStore : public QObject {
    Q_OBJECT

public:
    // Booths that never had a history file kept it among their settings; `earlierIndex` tells what is there.
    explicit PrintHistoryStore(
        QString folder, std::function<QString()> earlierIndex = [] { return QString(); });
    ~PrintHistoryStore() override;

    // What else fills this disk and is needed less than the pictures of prints: it goes first, as long as the disk is
    // short of room. Called in a worker.
    using MakeRoom = std::function<void(const std::function<bool()> &isShort)>;
    void setFirstToGo(MakeRoom makeRoom) { firstToGo_ = std::move(makeRoom); }

    // Everybody who asks meanwhile waits for the same reading; after a failure the next call tries anew, and until one
    // succeeds nothing can be changed.
    QCoro::Task<> load();
    const PrintHistory &history() const { return history_; }

    // A new record stands in the history only when it is on the disk.
    QCoro::Task<> add(PrintJob job);

    // Edits the record as it is now; an unknown key changes nothing.
    using Edit = std::function<void(PrintJob &)>;
    QCoro::Task<> change(QString recordKey, Edit edit);

    QCoro::Task<> dismiss(QString recordKey);
    QCoro::Task<> setBaselineIfAbsent(QString eventId, int printedBefore);

    // What other booths of the store have printed at an event, and how many copies all of them had before they kept
    // records.
    QCoro::Task<> takeRemote(QString eventId, QList<PrintJob> jobs, int baseline);

    // Shortens the next start; for the program's end.
    QCoro::Task<> fold();

    // Pictures are stored under a job's id; the answer is the name for the record. Throws if the disk refuses.
    QCoro::Task<QString> saveSource(QString baseName, QByteArray image);
    QCoro::Task<QString> keepSource(QString name);                       // a stored one, as long as if it were new
    QCoro::Task<QString> saveThumbnail(QString jobId, QByteArray image); // empty if none can be made

    // The records stay, and can't be repeated. The answer are the files that can't be removed.
    QCoro::Task<QStringList> removePictures(std::vector<PrintJobRef> records);

    // Empty unless the name is one that this store could have made: records also come from elsewhere.
    QString thumbnailPath(const QString &name) const { return assetPath("thumbs", name); }
    QString sourcePath(const QString &name) const { return assetPath("src", name); }

signals:
    void changed();
    void damageFound(const QString &setAside);              // the history goes on from its backup
    void interrupted(const std::vector<PrintJobRef> &jobs); // the booth ended before they did; nobody prints them now

private:
    using Ledger = LedgerFile<PrintHistory>;

    QCoro::Task<> loadNow();
    QCoro::Task<> write(QJsonObject change);
    QCoro::Task<> makeRoom();
    QString assetPath(const QString &folder, const QString &name) const;

    QString folder_;
    std::function<QString()> earlierIndex_;
    MakeRoom firstToGo_ = [](const std::function<bool()> &) {};
    std::unique_ptr<LedgerQueue<PrintHistory>> ledger_;
    async::Once loading_;
    PrintHistory history_;
    QTimer quiet_;
    qint64 mostFree_ = std::numeric_limits<qint64>::max(); // bytes on the disk, since the last search for room
};
