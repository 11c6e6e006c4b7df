#pragma once

#include "events/photo_archive.h"

// Keeps the camera's photos also in the folder that their event names for them, from where operators hand them over.
// On the same disk this takes no room.
class NegativeFolders : public QObject {
    Q_OBJECT

public:
    NegativeFolders(EventService &events, PhotoArchive &archive, const QString &dataFolder);

signals:
    void failed(const QString &problem); // for the first photo only, until it works again; all are in the archive

private:
    async::Chain copies_; // a rejected shot must not come after the one that replaced it
    QString problem_;     // empty if the last photo got there
};
