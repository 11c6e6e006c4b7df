/*
 * Retouches a photo without looking for faces, away from the calling thread. The JPEG is decoded,
 * changed in place, coloured by the look and compressed again at quality 95. process() starts this
 * work, waits for it and logs that the plainer way was taken.
 */
#include "beauty/fallback_processor.h"

#include "base/worker.h"
#include "beauty/engine_processor.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "platform/plain_retouch/plain_retouch.h"

namespace {

QByteArray retouch(const PhotoLook &look, const QByteArray &jpeg) {
    // The engine is given the same side of 4096 for finished photos.
    QImage picture = decodePhoto(jpeg, EngineProcessor::fullSide);
    const BeautyConfig &config = look.retouch;
    // bits() first gives this picture pixels of its own if they were shared. The row length goes
    // along because rows can be longer than their pixels.
    retouch_plainly(picture.bits(), picture.width(), picture.height(), size_t(picture.bytesPerLine()),
                    {.smoothing = float(config.neutralGraySmoothing),
                     .moisturizing = float(config.moisturizingSmoothing),
                     .texture = float(config.skinTexture),
                     .shine = float(config.deShine),
                     .spots = float(config.acneSpotRemoval),
                     .keep_moles = config.keepMoles,
                     .whitening = float(config.skinWhitening),
                     .brightening = float(config.skinBrightness),
                     .evening = float(config.skinEvenness),
                     .wrinkles = float(config.wrinkleSoftening),
                     .brightness = float(config.imageBrightness),
                     .contrast = float(config.imageContrast),
                     .saturation = float(config.imageSaturation),
                     .sharpness = float(config.imageSharpness),
                     .warmth = float(config.imageWarmth)});
    // Comes after the retouching, which therefore works on the skin's colours before the look
    // changes them.
    applyColours(picture, look);
    return compressJpeg(picture, 95);
}

} // namespace

QCoro::Task<QByteArray> FallbackProcessor::process(PhotoLook look, QByteArray jpeg) {
    auto working = async::inWorker([look, jpeg] { return retouch(look, jpeg); });
    const QByteArray photo = co_await working;
    qInfo("[BeautyService] 备用处理完成：未使用人脸识别，磨皮与调色按肤色进行");
    co_return photo;
}
