/*
 * Keeps a few decoded pictures in step with the carousel. A new size, visibility or carousel, the
 * carousel's own changes and the end of the timer all lead to update(), which picks the slide,
 * drops pictures that are no longer needed and passes missing ones to prepare(). From there
 * decode() reads the file in a worker, stores the result under the picture's id and calls update()
 * again, so that a slide that waited for it can appear. The worker gets copies and touches no
 * member.
 */
#include "guest_screens/carousel/carousel_slides.h"

#include "base/files.h"
#include "base/worker.h"
#include "pictures/photo_codec.h"

#include <QPointer>
#include <QQuickWindow>

namespace {

// No larger than it will be drawn, so that no frame has to shrink it.
QImage read(const QString &path, QSize size, bool fills) {
    try {
        const QByteArray content = readFile(path);
        const auto mode = fills ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio;
        // On 1920x1080, a 4000x3000 photo is wanted at 1920x1440 if it fills, and at 1440x1080 if
        // it is shown whole.
        const QSize wish = photoSize(content).scaled(size, mode);
        QImage picture = decodePhoto(content, std::max(wish.width(), wish.height()));
        if (picture.width() > wish.width() || picture.height() > wish.height())
            picture = picture.scaled(wish, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        if (!fills) return picture;
        // The largest area of the item's shape that fits into the picture, taken from its middle:
        // 1920x1440 loses 180 rows at the top and 180 at the bottom.
        QRect shown({}, size.scaled(picture.size(), Qt::KeepAspectRatio));
        shown.moveCenter(picture.rect().center());
        return picture.copy(shown);
    } catch (const std::exception &) {
        // The empty picture is stored like a good one, which is how isBroken() knows of it and why
        // prepare() doesn't try it again at once.
        return {};
    }
}

} // namespace

CarouselSlides::CarouselSlides() {
    change_.setSingleShot(true);
    change_.setInterval(800);
    connect(&change_, &QTimer::timeout, this, &CarouselSlides::update);
}

CarouselSlides::~CarouselSlides() {
    if (carousel_) carousel_->setWatched(this, false);
}

void CarouselSlides::setCarousel(QObject *carousel) {
    if (!carousel || carousel_) return; // there is one, and it outlives the pages
    carousel_ = qobject_cast<ScreensaverService *>(carousel);
    if (!carousel_) return;
    connect(carousel_, &ScreensaverService::changed, this, &CarouselSlides::carouselChanged);
    connect(this, &CarouselSlides::carouselChanged, this, &CarouselSlides::update);
    carousel_->setWatched(this, isVisible());
    emit carouselChanged();
}

void CarouselSlides::geometryChange(const QRectF &now, const QRectF &before) {
    QQuickItem::geometryChange(now, before);
    update();
}

void CarouselSlides::itemChange(ItemChange change, const ItemChangeData &data) {
    QQuickItem::itemChange(change, data);
    if (change != ItemVisibleHasChanged && change != ItemSceneChange) return;
    if (carousel_) carousel_->setWatched(this, isVisible());
    update();
}

QSize CarouselSlides::sizeOnScreen() const {
    return window() ? (mapRectToScene(boundingRect()).size() * window()->effectiveDevicePixelRatio()).toSize()
                    : QSize();
}

void CarouselSlides::update() {
    const QSize size = sizeOnScreen();
    if (!carousel_ || !isVisible() || size.isEmpty()) return;
    // The slide keeps its id here; decode() announces it again when its picture has the new size.
    if (std::exchange(size_, size) != size) ready_.clear();
    const ScreensaverImage *const current = carousel_->current(), *const next = carousel_->next();
    const QString id = current ? current->id : QString();
    // The old slide stays until the new picture is decoded. A broken one counts as ready, so it
    // can't hold up the carousel, and without a current picture the slide becomes empty.
    if (id != slide_ && (!current || ready_.contains(id))) {
        slide_ = id;
        change_.start();
        emit slideChanged();
    }
    ready_.removeIf([&](const std::pair<const QString &, QImage &> &entry) {
        const bool isNext = next && entry.first == next->id;
        return entry.first != slide_ && entry.first != id && !isNext;
    });
    prepare(current);
    // When the timer ends it calls update() again, and the next picture gets its turn.
    if (!change_.isActive()) prepare(next);
}

void CarouselSlides::prepare(const ScreensaverImage *image) {
    if (!image || ready_.contains(image->id) || running_.contains(image->id)) return;
    running_ << image->id;
    async::detach(this, decode(*image, size_), [](const Problem &) {});
}

// By value, since the coroutine outlives the call that started it.
QCoro::Task<> CarouselSlides::decode(ScreensaverImage image, QSize size) {
    const QPointer<CarouselSlides> self = this;
    const auto decodeIt = [path = image.path, size, fills = fills_] { return read(path, size, fills); };
    auto decoding = async::inWorker(decodeIt);
    const QImage picture = co_await decoding;
    if (!self) co_return;
    // Before update(), which can then ask anew if the size changed meanwhile and this result was
    // dropped.
    running_.remove(image.id);
    if (size == size_) ready_[image.id] = picture;
    if (size == size_ && image.id == slide_) emit slideChanged(); // it has a new size
    update();
}
