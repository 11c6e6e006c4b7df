/*
 * Packs a photo's path into an image address and, when a page asks for that address, makes the
 * picture in a thread pool of the photo's disk. The job fills a Request that it shares with the
 * Response, then posts finished to it; after that the page fetches the picture through
 * textureFactory(). Cancelling only sets a flag, which the job looks at before each step, so a
 * step that has begun runs to its end.
 */
#include "ui/thumbnail_provider.h"

#include "base/files.h"
#include "pictures/embedded_thumbnail.h"
#include "pictures/photo_codec.h"
#include "ui/plugged_disks.h"

#include <QDateTime>

namespace {

constexpr int mostAtOnce = 3; // each of them uses all cores for its photo, but waits for the disk
constexpr int patience = 1000;

// What the thread and the page's side share: either may be gone before the other.
struct Request {
    // Guards `response` only. The picture needs no lock: the job writes it before it posts
    // finished, and the page reads it after that.
    QMutex mutex;
    QQuickImageResponse *response = nullptr;
    std::atomic<bool> isCancelled = false;
    QImage picture;
};

class Response : public QQuickImageResponse {
public:
    explicit Response(std::shared_ptr<Request> request) : request_(std::move(request)) { request_->response = this; }
    ~Response() override {
        const QMutexLocker lock(&request_->mutex);
        request_->response = nullptr;
    }
    QQuickTextureFactory *textureFactory() const override {
        return QQuickTextureFactory::textureFactoryForImage(request_->picture);
    }
    QString errorString() const override { return request_->picture.isNull() ? QStringLiteral("no photo") : QString(); }
    void cancel() override { request_->isCancelled = true; }

private:
    const std::shared_ptr<Request> request_;
};

// As small as it may be while it still fills the cell, of which one side may be open.
QImage forCell(const QImage &picture, QSize cell) {
    if (picture.isNull()) return picture;
    // The larger ratio fills the cell: 400x300 for 200x200 gives 0.667, so 267x200. With an open
    // height of 0 the width decides: 0.5, so 200x150. With both open the scale isn't positive and
    // the picture stays as it is.
    const double scale = std::max(double(cell.width()) / picture.width(), double(cell.height()) / picture.height());
    if (scale <= 0 || scale >= 1) return picture;
    return picture.scaled((QSizeF(picture.size()) * scale).toSize().expandedTo({1, 1}), Qt::IgnoreAspectRatio,
                          Qt::SmoothTransformation);
}

QImage sharpFor(const QString &photo, QSize cell) {
    try {
        const QByteArray content = readFile(photo);
        // Here the photo fits inside the cell: 6000x4000 for 1500x1500 becomes 1500x1000, and the
        // decoder is asked for 1500, the longer side.
        const QSize size = photoSize(content).scaled(cell, Qt::KeepAspectRatio);
        return decodePhoto(content, cell.isEmpty() ? 0 : std::max(size.width(), size.height()));
    } catch (const std::exception &error) {
        qInfo().noquote() << "[GalleryPreview] 无法读取照片预览:" << photo << error.what();
        return {};
    }
}

} // namespace

ThumbnailProvider::~ThumbnailProvider() {
    // All queues are emptied before the first wait, or the other pools would go on starting jobs
    // meanwhile.
    for (QThreadPool *threads : std::as_const(threads_))
        threads->clear();
    // One deadline for all pools together: if the first takes 700 ms, 300 are left for the rest.
    const QDeadlineTimer deadline(patience);
    for (QThreadPool *threads : std::as_const(threads_)) // one whose disk hangs is left to the program's end
        if (threads->waitForDone(int(deadline.remainingTime()))) delete threads;
}

QThreadPool &ThumbnailProvider::threadsFor(const QString &photo) {
    const QString disk = diskOf(photo, readFile("/proc/self/mounts"));
    const QMutexLocker lock(&mutex_);
    // A reference to the entry, so that a new pool lands in the hash. Callers get the pool itself,
    // which stays where it is when the hash grows.
    QThreadPool *&threads = threads_[disk];
    if (!threads) {
        threads = new QThreadPool;
        threads->setMaxThreadCount(mostAtOnce);
    }
    return *threads;
}

QUrl ThumbnailProvider::urlOf(const QFileInfo &photo) {
    return urlOf(photo.absoluteFilePath(), photo.lastModified().toMSecsSinceEpoch());
}

QUrl ThumbnailProvider::urlOf(const QString &photo, qint64 changed) {
    // This alphabet has no slash, so the path stays one section of the address: "/a" becomes
    // "L2E=".
    const QByteArray path = photo.toUtf8().toBase64(QByteArray::Base64UrlEncoding);
    return QString("image://%1/%2/%3").arg(name, path).arg(changed);
}

QUrl ThumbnailProvider::quickUrlOf(const QFileInfo &photo) { return urlOf(photo).toString() + "/quick"; }

QUrl ThumbnailProvider::wholeUrlOf(const QString &photo, qint64 changed) {
    return urlOf(photo, changed).toString() + "/whole";
}

QQuickImageResponse *ThumbnailProvider::requestImageResponse(const QString &id, const QSize &requestedSize) {
    const auto request = std::make_shared<Request>();
    auto *response = new Response(request);
    const QString photo =
        QString::fromUtf8(QByteArray::fromBase64(id.section('/', 0, 0).toLatin1(), QByteArray::Base64UrlEncoding));
    const bool isWhole = id.endsWith("/whole"), isQuick = id.endsWith("/quick");
    const auto make = [request, photo, requestedSize, isWhole, isQuick, thumbnails = thumbnails_] {
        if (isWhole && !request->isCancelled) request->picture = sharpFor(photo, requestedSize);
        if (isQuick && !request->isCancelled) request->picture = embeddedThumbnail(photo);
        // Also the way out for a quick request whose photo has no embedded picture. A whole one
        // never falls back to this.
        if (!isWhole && !request->isCancelled && request->picture.isNull())
            request->picture = forCell(thumbnails->of(photo), requestedSize);
        // Held until finished is posted, so the response can't be destroyed between the check and
        // the call.
        const QMutexLocker lock(&request->mutex);
        if (!request->response) return;
        // In the page's thread, which listens only after it has got the response.
        QMetaObject::invokeMethod(request->response, &QQuickImageResponse::finished, Qt::QueuedConnection);
    };
    threadsFor(photo).start(make, isWhole); // somebody looks at this one photo
    return response;
}
