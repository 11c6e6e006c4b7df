#pragma once

#include "photographer/delivery_manifest.h"
#include "photographer/photographer_ingest.h"
#include "photographer/settling_files.h"
#include "platform/folder_watch/folder_watch.h"

// Takes in every photo that somebody copies into the inbox, as soon as it is whole. What can't be taken stays there and
// is tried again, so a photo is never lost to a full disk or a pulled card.
class PhotographerWatcher : public QObject {
    Q_OBJECT

public:
    PhotographerWatcher(AppConfig &config, EventFolders &folders, PhotographerIngest &ingest,
                        SettlingFiles::Pace pace = {});

    QCoro::Task<> start();

    // Where photographers put their photos: it lies beside the events' folders.
    QString inbox() const { return folders_.mainRoot().path + "/" + inboxName; }

    // The same for whoever writes there, made if it is missing; the booth's own one while that disk is away.
    QCoro::Task<QString> openInbox();

signals:
    void inboxChanged();
    void failed(const QString &message); // a photo that can't be taken, or that another event has; told once

private:
    void follow();
    QCoro::Task<> watch(QString wanted);
    QCoro::Task<> takeFrom(QString folder, QStringList photos);
    QCoro::Task<> takeOne(PhotographerJob job);
    void postpone(const QStringList &photos, const QString &reason);

    AppConfig &config_;
    EventFolders &folders_;
    PhotographerIngest &ingest_;
    std::vector<std::unique_ptr<FolderWatch>> watches_;
    QString watched_;
    SettlingFiles coming_; // photos that aren't taken yet
};
