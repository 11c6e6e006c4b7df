/*
 * Finds two C functions of the image engine at run time and uses them to check a profile and to
 * recolour an image in place. An engine is handed out only when both were found, so the methods
 * call them without a test. A nonzero code from either becomes a Problem.
 */
#include "printing/icc/icc_engine.h"

#include "base/problem.h"

#include <QtConcurrent>

namespace {

const uint8_t *bytesOf(const QByteArray &bytes) {
    return bytes.isEmpty() ? nullptr : reinterpret_cast<const uint8_t *>(bytes.constData());
}

} // namespace

IccEngine::IccEngine() {
    library_.find(validate_, "print_icc_validate");
    library_.find(transform_, "print_icc_transform");
}

std::shared_ptr<const IccEngine> IccEngine::load() {
    const std::shared_ptr<const IccEngine> engine(new IccEngine);
    if (!engine->validate_ || !engine->transform_)
        throw Problem("此版本缺少 ICC 色彩引擎，请安装含 ICC 功能的完整新版");
    return engine;
}

void IccEngine::validate(const QByteArray &profile) const {
    const int code = validate_(bytesOf(profile), uint32_t(profile.size()));
    if (code != 0)
        throw Problem(QString("ICC 无法用于 RGB 照片打印（校验码 %1），请使用打印机/相纸厂商提供的匹配文件").arg(code));
}

// Bands of rows at the same time: a large photo keeps its guest waiting.
void IccEngine::transform(QImage &image, const QByteArray &source, const QByteArray &printer, int intent) const {
    constexpr int rows = 512;
    image.detach();
    QList<int> bands;
    for (int y = 0; y < image.height(); y += rows)
        bands << y;
    std::atomic<int> failure = 0;
    // An image of 1200 rows gives bands at 0, 512 and 1024, the last with 176 rows. They share no
    // row, so they need no lock. The pixel count per band relies on four bytes per pixel, which
    // leaves no padding between rows.
    QtConcurrent::blockingMap(bands, [&, pixels = image.bits()](int y) {
        const int height = std::min(rows, image.height() - y);
        const int code =
            transform_(pixels + qsizetype(y) * image.bytesPerLine(), uint32_t(image.width() * height), bytesOf(source),
                       uint32_t(source.size()), bytesOf(printer), uint32_t(printer.size()), uint32_t(intent));
        if (code != 0) failure = code;
    });
    // All bands have ended here; if several failed, the code stored last is told.
    if (failure != 0) throw Problem(QString("ICC 色彩转换失败（%1），任务未发送到打印机").arg(failure.load()));
}
