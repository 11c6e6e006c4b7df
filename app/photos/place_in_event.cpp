#include "photos/place_in_event.h"

#include "photos/photo_records.h"

#include <QFile>

BatchId batchInAlbum(const QString &photo) {
    const QString folder = photo.section('/', -3, -3);
    return batchOfPhoto(photo).value_or(isBatchFolderName(folder) ? folder : BatchId());
}

// Event and print are named by what stands below the root: two names, or three for a photo in the folder of its kind.
QString whereItLies(const QString &photo, const QStringList &roots) {
    if (QFile::exists(photo)) return photo;
    for (const QString &root : roots)
        for (const int names : {2, 3})
            if (const QString path = root + "/" + photo.section('/', -names); QFile::exists(path)) return path;
    return photo;
}
