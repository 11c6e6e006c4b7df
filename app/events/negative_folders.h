#pragma once

#include "events/event_of_today.h"
#include "photos/photo_archive.h"

// Keeps the camera's photos also in the folder that their event names for them, from where operators hand them over. A
// folder that is named late gets the earlier ones, once: what somebody deletes there stays away. On the photos' disk
// this takes no room, unless it knows no links, as exFAT. What fails is told, and tried again each minute while the
// event is on; the archive has all photos.
class NegativeFolders : public QObject {
public:
    NegativeFolders(EventService &events, const EventOfToday &today, EventFolders &folders, PhotoArchive &archive);

private:
    QString folderOf(const QString &eventId) const;
    void follow();
    void retry();
    void start(QCoro::Task<> work);
    QCoro::Task<> fill(QString eventId, QString former);
    QCoro::Task<> copyWaiting(QString eventId);
    QCoro::Task<bool> copy(QString eventId, QString photo);
    void setProblem(const QString &eventId, const QString &problem);

    EventService &events_;
    const EventOfToday &today_;
    EventFolders &folders_;
    QHash<QString, QString> known_;       // the events' folders
    QHash<QString, QStringList> waiting_; // photos, by event
    QSet<QString> copying_;               // those of these events
    QMap<QString, QString> problems_;     // by event
    QTimer minute_;
};
