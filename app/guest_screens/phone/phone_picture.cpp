#include "guest_screens/phone/phone_picture.h"

#include "base/worker.h"
#include "platform/live_jpeg/live_jpeg.h"

#include <QPointer>

void PhonePicture::show(const QImage &picture) {
    show(picture.cacheKey(), [picture] { return picture; });
}

void PhonePicture::show(qint64 source, Draw draw) {
    wanted_ = source;
    if (source == ready_) return;
    text_.clear();
    if (!isEncoding_ && source) async::detach(this, encode(source, std::move(draw)), [](const Problem &) {});
}

void PhonePicture::showNext(Draw draw) {
    ++wanted_;
    if (!isEncoding_) async::detach(this, encode(wanted_, std::move(draw)), [](const Problem &) {});
}

QCoro::Task<> PhonePicture::encode(qint64 source, Draw draw) {
    const QPointer self = this;
    isEncoding_ = true;
    const auto work = [draw = std::move(draw), side = longSide_] {
        const QImage picture = draw();
        const bool isLarge = std::max(picture.width(), picture.height()) > side;
        const QSize size(side, side);
        const QImage small = isLarge ? picture.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation) : picture;
        return small.isNull() ? QByteArray() : encodeLiveFrame(small.convertToFormat(QImage::Format_RGB32), 82);
    };
    QByteArray jpeg;
    try {
        auto encoding = async::inWorker(work);
        jpeg = co_await encoding;
    } catch (const std::exception &) { // phones do without it
    }
    if (!self) co_return;
    isEncoding_ = false;
    if (source != wanted_) co_return;
    ready_ = source;
    text_ = jpeg.isEmpty() ? QString() : "data:image/jpeg;base64," + QString::fromLatin1(jpeg.toBase64());
}
