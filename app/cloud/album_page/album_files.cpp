#include "cloud/album_page/album_files.h"

#include "base/files.h"
#include "events/event_files.h"
#include "photos/ai_frames.h"
#include "photos/gallery_sidecars.h"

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

// Those in AI styles are other pictures than the one in the album.
static QMultiHash<BatchId, QString> plainPrints(const QStringList &prints) {
    QMultiHash<BatchId, QString> found;
    for (const QString &print : prints) {
        const auto group = GallerySidecars::readGroupReference(print);
        if (!group) continue;
        const QFileInfo file(print);
        const auto name = PhotoName::parse(file.fileName());
        const QString unnumbered = nameWithoutNumber(group->batch, PhotoKind::Composed, 1, {}, "." + file.suffix());
        if (name ? name->effect.isEmpty() : file.fileName() == unnumbered) found.insert(group->batch, print);
    }
    return found;
}

// What belongs to a photo is found by it, so that goes first.
QList<PhotoRemoval> removeFromEventAlbum(const QList<FoundPhoto> &photos, const QStringList &prints,
                                         const QString &negativeFolder) {
    const QMultiHash<BatchId, QString> printsOf = plainPrints(prints);
    QList<PhotoRemoval> removals;
    for (const FoundPhoto &photo : photos) {
        PhotoRemoval removal{batchOfPhoto(photo.path).value_or(BatchId()), photo.path, {}, {}};
        const bool isPrint = photo.kind == PhotoKind::Composed;
        if (isPrint) removal.prints = printsOf.values(removal.batch) << photo.path;
        for (const QString &picture : isPrint ? removal.prints : QStringList{photo.path}) {
            for (const QString &file : companionsOf(picture, negativeFolder) + QStringList{picture})
                if (!QFile::remove(file) && QFile::exists(file)) removal.left << file;
            removeAiFrames(picture);
        }
        removals << removal;
    }
    return removals;
}
