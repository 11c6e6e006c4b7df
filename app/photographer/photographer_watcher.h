#pragma once

#include "photographer/delivery_manifest.h"
#include "photographer/photographer_ingest.h"
#include "platform/folder_watch/folder_watch.h"

// Takes in every photo that somebody copies into the inbox, as soon as it is whole. What can't be taken stays there and
// is tried again, so a photo is never lost to a full disk or a pulled card.
class PhotographerWatcher : public QObject {
    Q_OBJECT

public:
    struct Pace {
        std::chrono::milliseconds quiet{1500};     // a file that hasn't changed for so long is probably complete
        std::chrono::milliseconds longest{60'000}; // between two tries
        int triesBeforeNotice = 4;
    };
    PhotographerWatcher(AppConfig &config, EventFolders &folders, PhotographerIngest &ingest);
    PhotographerWatcher(AppConfig &config, EventFolders &folders, PhotographerIngest &ingest, Pace pace);

    QCoro::Task<> start();

    // Where photographers put their photos: it lies beside the events' folders.
    QString inbox() const { return folders_.mainRoot().path + "/" + inboxName; }

    // The same for whoever writes there, made if it is missing; the booth's own one while that disk is away.
    QCoro::Task<QString> openInbox();

signals:
    void inboxChanged();
    void failed(const QString &message); // a photo that can't be taken, told once

private:
    struct Coming {
        qint64 size = -1;
        QDateTime changed;
        QDeadlineTimer next; // look
        int tries = 0;
        bool isQuiet = false;
    };
    struct Seen;

    void follow();
    void hear(const QStringList &files);
    void wake();
    QCoro::Task<> check();
    QCoro::Task<> takeFrom(QString folder, Seen seen);
    QCoro::Task<> takeOne(PhotographerJob job);
    void postpone(const QStringList &photos, const QString &reason);

    AppConfig &config_;
    EventFolders &folders_;
    PhotographerIngest &ingest_;
    const Pace pace_;
    std::vector<std::unique_ptr<FolderWatch>> watches_;
    QString watched_;
    QMap<QString, Coming> coming_; // photos that aren't taken yet
    QTimer timer_;
    bool isChecking_ = false;
};
