#pragma once

#include "events/event_service.h"
#include "photos/photo_archive.h"

// Keeps the camera's photos also in the folder that their event names for them, from where operators hand them over.
// On the same disk this takes no room. Trouble becomes one of the folders' problems until no photo is missing any more;
// the archive has all of them.
class NegativeFolders : public QObject {
public:
    NegativeFolders(EventService &events, EventFolders &folders, PhotoArchive &archive, QString dataFolder);

private:
    void copy(const SavedPhoto &photo);
    QCoro::Task<> copyNow(SavedPhoto photo, QString folder, QString name);

    EventService &events_;
    EventFolders &folders_;
    QString dataFolder_;
    async::Chains copies_; // by folder: a rejected shot must not come after the one that replaced it
    int running_ = 0;
    QMap<QString, SavedPhoto> missing_; // by name
    QTimer retry_;                      // their disk may be back
};
