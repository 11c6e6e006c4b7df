#pragma once

#include "events/photo_archive.h"

// Keeps the camera's photos also in the folder that their event names for them, from where operators hand them over.
// On the same disk this takes no room. Trouble becomes one of the folders' problems; the archive has all photos.
class NegativeFolders : public QObject {
public:
    NegativeFolders(EventService &events, EventFolders &folders, PhotoArchive &archive, const QString &dataFolder);

private:
    async::Chain copies_; // a rejected shot must not come after the one that replaced it
};
