#pragma once

#include "pictures/thumbnails.h"

#include <QFileInfo>
#include <QQuickAsyncImageProvider>
#include <QThreadPool>
#include <QUrl>

// Gives pages the small pictures of photos on the disk:
//     Image { source: photo.thumbnail; sourceSize: Qt.size(width, height); fillMode: Image.PreserveAspectCrop }
// They are made in threads of their own, and none is made for a cell that was scrolled away before its turn.
class ThumbnailProvider : public QQuickAsyncImageProvider {
public:
    static constexpr char name[] = "thumbnail"; // for QQmlEngine::addImageProvider

    explicit ThumbnailProvider(QString folder) : thumbnails_(std::make_shared<Thumbnails>(std::move(folder))) {}
    ~ThumbnailProvider() override;

    // What a model gives to the page. A changed photo has another address, so nothing old is shown.
    static QUrl urlOf(const QFileInfo &photo);

    QQuickImageResponse *requestImageResponse(const QString &id, const QSize &requestedSize) override;

private:
    std::shared_ptr<Thumbnails> thumbnails_; // also of jobs that outlive us
    QThreadPool *const threads_ = new QThreadPool;
};
