#pragma once

#include "base/chain.h"
#include "base/once.h"
#include "photographer/retouch_record.h"
#include "photographer/settling_files.h"
#include "photos/photo_number_allocator.h"
#include "platform/folder_watch/folder_watch.h"

// Gives photos to a retouching program and takes them back. The two meet in folders: the program works by itself on
// what appears in one, and writes into the other. What is under way has a record on the disk, so that neither a restart
// nor a program that was closed has a photo retouched twice, or holds up others.
class RetouchExchange : public QObject {
    Q_OBJECT

public:
    // Gets a job's retouched photos, in its order. After a failure they stay here, until the job is sent once more. If
    // it has no use for them any more, the program's files stay where they are: they are somebody's work.
    using Back = std::function<QCoro::Task<bool>(QString key, QStringList photos)>;
    // `folder` is for the records and the booth's own copies.
    RetouchExchange(const QString &folder, Back back, SettlingFiles::Pace pace = {});

    struct Folders {
        QString out;      // the program gets the photos here
        QString returned; // and brings them back here
        QString inbox;    // where photographers' photos come in: neither of the others may touch it
    };
    // Ends when the program has the photos. Those that are under way aren't sent again, but for those that went into a
    // folder which the operator has corrected since. A disk that hangs is waited for only a while, since other photos
    // need no retouching program.
    QCoro::Task<> send(JobDocument job, Folders folders);

    // Takes up what was under way when the booth ended. Jobs whose photos aren't back are sent once more by their
    // owner.
    QCoro::Task<> start();

    void stop() { isStopped_ = true; } // for the program's end: no further photo is taken

signals:
    void told(const QString &status);    // for the operator
    void failed(const QString &message); // a retouched photo that can't be used, told once

private:
    QCoro::Task<> restore();
    QCoro::Task<> sendNow(JobDocument job, Folders folders);
    QCoro::Task<> enter(JobDocument job, Folders folders);
    QCoro::Task<> enterAnew(JobDocument job, Folders folders);
    QCoro::Task<RetouchRecord> prepare(JobDocument job, Folders folders);
    QCoro::Task<> takeFrom(QStringList files);
    QCoro::Task<> take(QString file);
    QCoro::Task<> takePart(QString file, QString key, qsizetype index);
    QCoro::Task<> finish(QString key);
    void watch(const QString &folder);
    void finishIfBack(const RetouchRecord &record);
    void tell(const QString &status);

    const QString folder_;
    const Back back_;
    PhotoNumberAllocator numbers_;         // short names, which people can tell apart in the retouching program
    QMap<QString, RetouchRecord> records_; // under way, by job
    QSet<QString> unsent_;                 // those of them whose photos the program may not have
    std::map<QString, std::unique_ptr<FolderWatch>> watches_;
    SettlingFiles coming_;
    async::Once restoring_;
    QSet<QString> hanging_; // folders whose disk didn't answer
    async::Chains sends_;   // by folder
    async::Chains takes_;   // by job
    async::Chain finishes_;
    bool isStopped_ = false;
};
