#pragma once

#include "pictures/thumbnails.h"

#include <QFileInfo>
#include <QMutex>
#include <QQuickAsyncImageProvider>
#include <QThreadPool>
#include <QUrl>

// Gives pages the small pictures of photos on the disk:
//     Image { source: photo.thumbnail; sourceSize: Qt.size(width, height); fillMode: Image.PreserveAspectCrop }
// They are made in threads of their own, some for each disk: one that hangs holds up its own photos only. None is made
// for a cell that was scrolled away before its turn.
class ThumbnailProvider : public QQuickAsyncImageProvider {
public:
    static constexpr char name[] = "thumbnail"; // for QQmlEngine::addImageProvider

    explicit ThumbnailProvider(QString folder) : thumbnails_(std::make_shared<Thumbnails>(std::move(folder))) {}
    ~ThumbnailProvider() override;

    // What a model gives to the page. A changed photo has another address, so nothing old is shown.
    static QUrl urlOf(const QFileInfo &photo);
    static QUrl urlOf(const QString &photo,
                      qint64 changed); // in ms since the epoch, by somebody who has asked the disk
    // The one that the camera wrote into the photo, where it did: for cards with hundreds of them.
    static QUrl quickUrlOf(const QFileInfo &photo);
    // The photo itself, as sharp as the cell shows it.
    static QUrl wholeUrlOf(const QString &photo, qint64 changed);

    QQuickImageResponse *requestImageResponse(const QString &id, const QSize &requestedSize) override;

private:
    QThreadPool &threadsFor(const QString &photo);

    std::shared_ptr<Thumbnails> thumbnails_; // also of jobs that outlive us
    QMutex mutex_;                           // of the threads
    QHash<QString, QThreadPool *> threads_;  // by disk
};
