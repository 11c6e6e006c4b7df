/*
 * Sends finished photos through one engine worker that is made when first needed. The way is
 * engine(), worker(), then the run: the library is loaded once, the worker is built on it, and the
 * look becomes run parameters. How a photo went is logged and kept as a short note; warming up
 * takes the same way with a blank picture.
 */
#include "beauty/engine_processor.h"

#include "base/worker.h"

#include <QBuffer>
#include <QDateTime>
#include <QElapsedTimer>

namespace {

QByteArray blankJpeg() {
    QByteArray jpeg;
    QBuffer buffer(&jpeg);
    QImage blank(8, 8, QImage::Format_RGB32);
    blank.fill(Qt::white);
    blank.save(&buffer, "JPG", 60);
    return jpeg;
}

// What support asks for when a guest's photo looks wrong.
void log(const EngineRunParams &params, const EngineContext::Photo &photo, qsizetype input, qint64 ms) {
    const auto note = [](const QString &line) { qInfo().noquote() << "[BeautyService]" << line; };
    const auto strength = [](float value) { return QString::number(value, 'f', 2); };
    const auto &[underEye, blemishes, smileLines, keepMoles] = params.skinDetails;
    note(QStringLiteral("✅ 原生成片(%1px)引擎: %2ms, 输入=%3B 输出=%4B 脸=%5")
             .arg(params.block.max_side)
             .arg(ms)
             .arg(input)
             .arg(photo.jpeg.size())
             .arg(photo.faces) +
         " 磨皮=" + strength(params.block.smoothing) + " 美白=" + strength(params.block.whitening) +
         " 润肤=" + strength(underEye) + " 祛痘=" + strength(blemishes) + " 柔皱=" + strength(smileLines) +
         " 留痣=" + (keepMoles > 0 ? "true" : "false") + " 瘦脸=" + strength(params.block.face_slim) +
         " 大眼=" + strength(params.block.eye_enlarge));
    if (photo.faces == 0) {
        note("⚠️ "
             "成片未检出人脸：真实人脸关键点未通过校验，瘦脸/磨皮/大眼等脸相关效果跳过；全局调色仍按设置执行");
    }
}

} // namespace

QString retouchNote(const QString &outcome) {
    return QDateTime::currentDateTime().toString(Qt::ISODate) + " " + outcome;
}

EngineProcessor::EngineProcessor(std::shared_ptr<const EngineBinding> engine, std::chrono::milliseconds limit)
    : limit_(limit) {
    // The pointer is a parameter and not a capture: a coroutine keeps copies of its parameters,
    // but captures die with the lambda.
    const auto loaded =
        [](std::shared_ptr<const EngineBinding> engine) -> QCoro::Task<std::shared_ptr<const EngineBinding>> {
        co_return engine;
    };
    // Filled from the start, so engine() finds a loading here and doesn't start one of its own.
    loading_.emplace(loaded(std::move(engine)));
}

QCoro::Task<std::shared_ptr<const EngineBinding>> EngineProcessor::engine() {
    // Set before the first wait, so that callers who come during the load share it.
    if (!loading_) loading_.emplace(async::inWorker(&EngineBinding::load));
    const QFuture<std::shared_ptr<const EngineBinding>> loading = loading_->future();
    co_return co_await loading;
}

QCoro::Task<EngineWorker *> EngineProcessor::worker() {
    auto loading = engine();
    const auto loaded = co_await loading;
    // Checked after the wait, since several callers may have waited for the same load; only the
    // first builds the worker. The 0 lets no finished photo use the faces of an earlier one.
    if (!worker_) worker_ = std::make_unique<EngineWorker>(loaded, 0, limit_);
    co_return worker_.get();
}

QCoro::Task<QByteArray> EngineProcessor::processWithin(std::chrono::milliseconds limit, PhotoLook look,
                                                       QByteArray jpeg) {
    QElapsedTimer time;
    // Started here, the time in the log also covers loading the library and waiting for the
    // worker.
    time.start();
    auto ready = worker();
    EngineWorker *worker = co_await ready;
    const EngineRunParams params = photoParams(look, fullSide);
    auto run = worker->retouch(jpeg, params, limit);
    try {
        const EngineContext::Photo photo = co_await run;
        log(params, photo, jpeg.size(), time.elapsed());
        latest_ = retouchNote("faces=" + QString::number(photo.faces));
        co_return photo.jpeg;
    } catch (const std::exception &error) {
        // Noted, then thrown on, since the caller must learn that it got no photo.
        latest_ = retouchNote(QStringLiteral("failed: ") + error.what());
        throw;
    }
}

QCoro::Task<> EngineProcessor::warmUp() {
    try {
        auto ready = worker();
        EngineWorker *worker = co_await ready;
        const PhotoLook slight{.retouch = {.neutralGraySmoothing = 0.01}};
        // The side must be that of real photos: the worker drops its engine when the side changes,
        // and the warm-up would be lost.
        auto run = worker->retouch(blankJpeg(), photoParams(slight, fullSide));
        co_await run;
        qInfo("[BeautyService] ✅ 成片美颜 worker 预热完成（%dpx 档）", fullSide);
    } catch (const std::exception &error) {
        qWarning().noquote()
            << "[BeautyService] ⚠️ 成片美颜 worker 预热失败（忽略，不影响主流程）:"
            << error.what();
    }
}
