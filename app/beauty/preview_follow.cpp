/*
 * Follows the operator's settings and splits the look in two: the retouching goes to the engine
 * through live_, the colours go out by signal. update() runs once at the start and after each
 * change of the settings; retouch() then uses the look_ it left behind.
 */
#include "beauty/preview_follow.h"

#include "base/worker.h"
#include "platform/photo_jpeg/photo_jpeg.h"

static QByteArray turned(const QByteArray &jpeg, int quarterTurns) {
    using photo_jpeg::Turn;
    // quarterTurns is the index itself and must be 0 to 3.
    const Turn turn = std::array{Turn::none, Turn::right, Turn::half, Turn::left}[size_t(quarterTurns)];
    // Turning without loss is tried first; where it yields nothing, the frame is compressed anew
    // at 90.
    const auto whole = photo_jpeg::turned_lossless(photo_jpeg::view_of(jpeg), turn);
    const photo_jpeg::Bytes frame = whole ? *whole : photo_jpeg::turned(photo_jpeg::view_of(jpeg), turn, 90);
    return {reinterpret_cast<const char *>(frame.data()), qsizetype(frame.size())};
}

PreviewFollow::PreviewFollow(const BeautySettings &settings, PreviewBeauty &live) : settings_(settings), live_(live) {
    connect(&settings, &BeautySettings::changed, this, &PreviewFollow::update);
    update();
}

void PreviewFollow::update() {
    const BeautyChoices &choices = settings_.choices();
    const PhotoLook look = settings_.look();
    if (look.retouch != look_.retouch) ++revision_;
    // Without the filter in look_, a look that has nothing but colours leaves follows_ false and
    // never troubles the engine.
    look_ = {.retouch = look.retouch};
    follows_ = choices.previewFollow && look_.changesPhotos();
    const ColorMatrix colors = choices.previewFollow ? look.matrix : identityMatrix;
    if (std::exchange(colors_, colors) != colors) emit colorsChanged();
    if (!choices.previewFollow) live_.stop();
}

QCoro::Task<QImage> PreviewFollow::retouch(QByteArray jpeg, QString stream, int quarterTurns) {
    if (quarterTurns == 0) co_return co_await live_.request(jpeg, look_, stream);
    auto turning = async::inWorker([jpeg, quarterTurns] { return turned(jpeg, quarterTurns); });
    const QByteArray upright = co_await turning;
    // Turned frames get a stream name of their own, such as "camera:1/3".
    auto retouching = live_.request(upright, look_, stream + "/" + QString::number(quarterTurns));
    const QImage picture = co_await retouching;
    if (picture.isNull()) co_return QImage();
    // One quarter turn was made to the right, so -90 degrees undo it.
    auto turningBack = async::inWorker(
        [picture, quarterTurns] { return picture.transformed(QTransform().rotate(-90 * quarterTurns)); });
    co_return co_await turningBack;
}
