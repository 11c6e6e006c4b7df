#include "cloud/album_page/album_files.h"

#include "base/files.h"
#include "events/event_files.h"
#include "photos/ai_frames.h"
#include "photos/photo_records.h"

#include <QDir>

static QString freePath(const QString &folder, const QFileInfo &file) {
    QString path = folder + "/" + file.fileName();
    for (int n = 1; QFile::exists(path); ++n)
        path = QStringLiteral("%1/%2_%3.%4").arg(folder, file.completeBaseName()).arg(n).arg(file.suffix().toLower());
    return path;
}

// Phones get no file with ".." in its name.
static bool isForAlbum(const QFileInfo &file) {
    static const QStringList endings{"jpg", "jpeg", "png", "webp", "gif"};
    return endings.contains(file.suffix().toLower()) && !file.fileName().contains("..");
}

int addPhotosToEventAlbum(const QString &folder, const QStringList &files) {
    int added = 0;
    for (const QString &path : files) {
        const QFileInfo file(path);
        const QByteArray content = isForAlbum(file) ? readFile(path) : QByteArray();
        if (content.isEmpty() || !QDir().mkpath(folder)) continue;
        try {
            replaceFile(freePath(folder, file), content);
            ++added;
        } catch (const std::exception &error) {
            qWarning().noquote() << "[CloudAlbum] 照片未能加入相册:" << path << error.what();
        }
    }
    return added;
}

// What belongs to a photo is found by it, so that goes first.
QList<PhotoRemoval> removeFromEventAlbum(const QStringList &photos, const QString &negativeFolder) {
    QList<PhotoRemoval> removals;
    for (const QString &photo : photos) {
        PhotoRemoval removal{batchOfPhoto(photo).value_or(BatchId()), photo, {}};
        const QStringList files = companionsOf(photo, negativeFolder) + QStringList{photo};
        for (const QString &file : files)
            if (!QFile::remove(file) && QFile::exists(file)) removal.left << file;
        removeAiFrames(photo);
        removals << removal;
    }
    return removals;
}
