#include "beauty/gpu_processor.h"

#include "base/files.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

#include <QElapsedTimer>
#include <QFile>

namespace {

// The settings of the whole picture, as the engine applies them, in the form that the chip knows.
ColorMatrix pictureColours(const BeautyConfig &config) {
    const auto amount = [](double control) { return 2 * (std::clamp(control, 0.0, 1.0) - 0.5); };
    const double contrast = 1 + 0.8 * amount(config.imageContrast), saturation = 1 + amount(config.imageSaturation);
    const double warmth = 14 * amount(config.imageWarmth);
    const double offset = (36 * amount(config.imageBrightness) - 127.5) * contrast + 127.5;
    const ColorMatrix tone = {contrast, 0, 0,        0, offset, 0, contrast, 0, 0, offset,
                              0,        0, contrast, 0, offset, 0, 0,        0, 1, 0};
    const double grey = 1 - saturation, red = 0.299 * grey, green = 0.587 * grey, blue = 0.114 * grey;
    const ColorMatrix colour = {
        red + saturation, green, blue, 0, warmth, red, green + saturation, blue, 0, 0, red, green, blue + saturation, 0,
        -warmth,          0,     0,    0, 1,      0};
    return composeMatrices({colour, tone});
}

} // namespace

GpuProcessor::GpuProcessor(QString mark, std::shared_ptr<const GpuBinding> bridge, std::chrono::milliseconds limit)
    : mark_(std::move(mark)), isResting_(!mark_.isEmpty() && QFile::remove(mark_)), bridge_(std::move(bridge)),
      thread_(limit) {}

QCoro::Task<QByteArray> GpuProcessor::process(PhotoLook look, QByteArray jpeg) {
    if (isResting_) throw Problem("显卡驱动上次使程序中断，本次运行不使用显卡");
    auto run = thread_.run<QByteArray>([this, look, jpeg] { return retouch(look, jpeg); });
    co_return co_await run;
}

QByteArray GpuProcessor::retouch(const PhotoLook &look, const QByteArray &jpeg) {
    QElapsedTimer time;
    time.start();
    if (!mark_.isEmpty()) writeSynced(mark_, "1\n");
    const auto unmark = qScopeGuard([this] {
        if (!mark_.isEmpty()) QFile::remove(mark_);
    });
    if (!bridge_) bridge_ = GpuBinding::load();
    const QString chip = bridge_->chip();
    const BeautyConfig &config = look.retouch;
    const bool hasTable = look.hasTable(); // it stands in the place of the filter, and brings the grain
    QByteArray photo =
        bridge_->retouch(jpeg,
                         {.smoothing = float(config.neutralGraySmoothing),
                          .whitening = float(config.skinWhitening),
                          .brightness = float(config.skinBrightness),
                          .faceSlim = float(config.faceSlim),
                          .chinSlim = float(config.chinSlim),
                          .headShrink = float(config.headShrink),
                          .eyeScale = float(config.eyeScale),
                          .grain = hasTable ? 0 : float(look.grain)},
                         composeMatrices({hasTable ? identityMatrix : look.matrix, pictureColours(config)}));
    if (hasTable) {
        QImage picture = decodePhoto(photo);
        applyColours(picture, look);
        photo = compressJpeg(picture, 95);
    }
    qInfo().noquote() << QStringLiteral("[BeautyService] ✅ 显卡成片 (%1): %2ms, 输入=%3B 输出=%4B")
                             .arg(chip)
                             .arg(time.elapsed())
                             .arg(jpeg.size())
                             .arg(photo.size());
    return photo;
}
