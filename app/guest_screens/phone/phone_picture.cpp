/*
 * Turns pictures into small base64 JPEG text in a worker. show() and showNext() both end in
 * encode(), and wanted_ marks the latest request, so a result that has been overtaken is thrown
 * away.
 */
#include "guest_screens/phone/phone_picture.h"

#include "base/worker.h"
#include "platform/live_jpeg/live_jpeg.h"

#include <QPointer>

QString phoneText(const QByteArray &jpeg) {
    return jpeg.isEmpty() ? QString() : "data:image/jpeg;base64," + QString::fromLatin1(jpeg.toBase64());
}

void PhonePicture::show(const QImage &picture) {
    const qint64 source = picture.cacheKey();
    // The same picture again does nothing. A null one has the key 0, which only clears the text.
    if (std::exchange(wanted_, source) == source) return;
    text_.clear();
    if (source) async::detach(this, encode(source, [picture] { return picture; }), [](const Problem &) {});
}

void PhonePicture::showNext(Draw draw) {
    if (!isEncoding_) async::detach(this, encode(++wanted_, std::move(draw)), [](const Problem &) {});
}

QCoro::Task<> PhonePicture::encode(qint64 source, Draw draw) {
    const QPointer self = this;
    isEncoding_ = true;
    const auto work = [draw = std::move(draw), side = longSide_] {
        const QImage picture = draw();
        // Pictures are only made smaller: with 480, 960 x 640 becomes 480 x 320 and 300 x 200
        // stays.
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
    text_ = phoneText(jpeg);
}
