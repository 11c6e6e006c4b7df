#pragma once

#include "events/photo_archive.h"

// Keeps the camera's photos also in the folder that their event names for them, from where operators hand them over.
// On the same disk this takes no room.
class NegativeFolders : public QObject {
    Q_OBJECT

public:
    NegativeFolders(EventService &events, PhotoArchive &archive, const QString &dataFolder);

signals:
    void failed(const QString &problem); // once, not for every photo; they are safe in the archive

private:
    async::Chain copies_; // a rejected shot must not come after the one that replaced it
    QString problem_;     // the last one
};
