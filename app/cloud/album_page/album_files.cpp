#include "cloud/album_page/album_files.h"

#include "base/files.h"
#include "events/event_files.h"
#include "photos/ai_frames.h"
#include "photos/gallery_sidecars.h"
#include "photos/place_in_event.h"
#include "photos/shared_file.h"

#include <QDir>

// A name of its own, or the one under which it is there already: people choose all once more when some stayed out.
static QString placeFor(const QByteArray &content, const QString &folder, const QFileInfo &file) {
    QString path = folder + "/" + file.fileName();
    for (int n = 1; QFile::exists(path) && readFile(path) != content; ++n)
        path = QStringLiteral("%1/%2_%3.%4").arg(folder, file.completeBaseName()).arg(n).arg(file.suffix().toLower());
    return path;
}

// Phones get no file with ".." in its name.
static bool isForAlbum(const QFileInfo &file) {
    static const QStringList endings{"jpg", "jpeg", "png", "webp", "gif"};
    return endings.contains(file.suffix().toLower()) && !file.fileName().contains("..");
}

AddedPhotos addPhotosToEventAlbum(const QString &folder, const QStringList &files) {
    AddedPhotos added;
    for (const QString &path : files) {
        const QFileInfo file(path);
        if (!isForAlbum(file)) continue;
        try {
            const QByteArray content = readPhoto(path);
            QDir().mkpath(folder);
            const QString place = placeFor(content, folder, file);
            if (!QFile::exists(place)) replaceFile(place, content);
            ++added.count;
        } catch (const std::exception &error) {
            added.problem = Problem::of(error).text();
            qWarning().noquote() << "[CloudAlbum] 照片未能加入相册:" << path << error.what();
        }
    }
    return added;
}

// Those in the gallery, by their batches. The ones in AI styles are other pictures than the album's print.
struct GalleryPrints {
    QMultiHash<BatchId, QString> plain, styled;
};

static GalleryPrints byBatch(const QStringList &prints) {
    GalleryPrints found;
    for (const QString &print : prints) {
        const auto group = GallerySidecars::readGroupReference(print);
        if (!group) continue;
        const QFileInfo file(print);
        const auto name = PhotoName::parse(file.fileName());
        const QString unnumbered = nameWithoutNumber(group->batch, PhotoKind::Composed, 1, {}, "." + file.suffix());
        const bool isPlain = name ? name->effect.isEmpty() : file.fileName() == unnumbered;
        (isPlain ? found.plain : found.styled).insert(group->batch, print);
    }
    return found;
}

// The photo, and its copies on other disks: the booth's photos may have been brought to a larger one, and the former
// one is still read. Another booth's folder may have another photo of that name.
static QStringList placesOf(const FoundPhoto &photo, const BatchId &batch, const QList<FoundPhoto> &present) {
    QStringList places{photo.path};
    const QString place = "/" + placeInEvent(photo.path);
    for (const auto &[path, kind] : present) {
        if (kind != photo.kind || path == photo.path || !path.endsWith(place)) continue;
        if (batchInAlbum(path) == batch && (!batch.isEmpty() || haveSameContent(path, photo.path))) places << path;
    }
    return places;
}

// The finished prints that go with a photo of the album, which lies at these places.
static QStringList printsWith(const FoundPhoto &photo, const QStringList &places, const BatchId &batch,
                              const GalleryPrints &gallery) {
    if (photo.kind == PhotoKind::Composed) return gallery.plain.values(batch) + places;
    if (photo.kind == PhotoKind::AiComposed) return gallery.styled.values(batch) + places;
    return {};
}

static QSet<QString> idsOf(const QStringList &prints) {
    QSet<QString> ids;
    for (const QString &print : prints) {
        if (const auto number = numberOfPrint(print)) ids << number->id;
        if (const auto jobs = GallerySidecars::readPrintReference(print)) ids << jobs->photoId.value_or(QString());
    }
    ids.remove(QString());
    return ids;
}

// What belongs to a photo is found by it, so that goes first.
QList<PhotoRemoval> removeFromEventAlbum(const QList<FoundPhoto> &photos, const QList<FoundPhoto> &present,
                                         const QStringList &prints, const QStringList &negativeFolders) {
    const GalleryPrints gallery = byBatch(prints);
    QList<PhotoRemoval> removals;
    for (const FoundPhoto &photo : photos) {
        PhotoRemoval removal{batchInAlbum(photo.path), photo.path, {}, {}, {}};
        const QStringList places = placesOf(photo, removal.batch, present);
        removal.prints = printsWith(photo, places, removal.batch, gallery);
        // A print in an AI style has its photo's id from the plain one, whose records are its own.
        const bool staysPlain = photo.kind != PhotoKind::Composed && gallery.plain.contains(removal.batch);
        if (!staysPlain) removal.photoIds = idsOf(removal.prints);
        QStringList pictures = removal.prints + places;
        pictures.removeDuplicates();
        for (const QString &picture : std::as_const(pictures)) {
            for (const QString &file : companionsOf(picture, negativeFolders) + QStringList{picture})
                if (!QFile::remove(file) && QFile::exists(file)) removal.left << file;
            removeAiFrames(picture);
            QDir(aiFramesFolder(picture)).removeRecursively();
        }
        removals << removal;
    }
    return removals;
}
