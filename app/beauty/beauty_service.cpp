#include "beauty/beauty_service.h"

#include "base/worker.h"

#include <QBuffer>
#include <QElapsedTimer>

using namespace std::chrono_literals;

namespace {

constexpr int liveFaceReuse = 4;

QByteArray blankJpeg() {
    QByteArray jpeg;
    QBuffer buffer(&jpeg);
    QImage blank(8, 8, QImage::Format_RGB32);
    blank.fill(Qt::white);
    blank.save(&buffer, "JPG", 60);
    return jpeg;
}

} // namespace

QCoro::Task<std::shared_ptr<const EngineBinding>> BeautyService::engine() {
    if (!loading_) loading_.emplace(async::inWorker(&EngineBinding::load));
    const QFuture<std::shared_ptr<const EngineBinding>> loading = loading_->future();
    co_return co_await loading;
}

QCoro::Task<BeautyService::Workers *> BeautyService::workers() {
    auto loading = engine();
    const auto loaded = co_await loading;
    if (!workers_) workers_.reset(new Workers{{loaded, 0, 45s}, {loaded, liveFaceReuse, 15s}});
    co_return workers_.get();
}

QCoro::Task<QByteArray> BeautyService::processImage(BeautyConfig config, QByteArray jpeg) {
    if (!hasBeauty(config)) co_return jpeg;
    QElapsedTimer time;
    time.start();
    auto ready = workers();
    Workers *workers = co_await ready;
    auto run = workers->capture.retouch(jpeg, configToParams(config, false, fullSide));
    const EngineContext::Photo photo = co_await run;
    qInfo().noquote().nospace() << "[BeautyService] ✅ 成片(" << fullSide << "px)引擎: " << time.elapsed()
                                << "ms, 输入=" << jpeg.size() << "B 输出=" << photo.jpeg.size()
                                << "B 脸=" << photo.faces;
    if (photo.faces == 0)
        qInfo("[BeautyService] ⚠️ "
              "成片未检出人脸：瘦脸/磨皮/大眼等脸相关效果跳过；全局调色仍按设置执行");
    co_return photo.jpeg;
}

QCoro::Task<QByteArray> BeautyService::previewImage(BeautyConfig config, QByteArray jpeg, int side) {
    if (!hasBeauty(config)) co_return jpeg;
    auto ready = workers();
    Workers *workers = co_await ready;
    auto run = workers->preview.retouch(jpeg, configToParams(config, true, side));
    const EngineContext::Photo photo = co_await run;
    co_return photo.jpeg;
}

void BeautyService::closePreview() {
    if (workers_) workers_->preview.releaseEngine();
}

QCoro::Task<> BeautyService::warmCapture() { return warm("成片美颜 worker", fullSide); }
QCoro::Task<> BeautyService::warmPreview() { return warm("预览美颜 worker", 480); }

QCoro::Task<> BeautyService::warm(QString what, int side) {
    try {
        const BeautyConfig config{.neutralGraySmoothing = 0.01};
        auto run = side == fullSide ? processImage(config, blankJpeg()) : previewImage(config, blankJpeg(), side);
        co_await run;
        qInfo().noquote() << "[BeautyService] ✅" << what << "预热完成";
    } catch (const std::exception &error) {
        qWarning().noquote() << "[BeautyService] ⚠️" << what << "预热失败（忽略，不影响主流程）:" << error.what();
    }
}
