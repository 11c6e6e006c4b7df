/*
 * Passes one live frame at a time to the engine worker and yields the retouched picture, or a null
 * one when the frame is refused, fails or takes too long. request() guards the entry and turns
 * exceptions into notes and pauses, while run() does the work and makes the worker on first use.
 * They share running_ and late_, which admit no new frame until the engine has really ended the
 * last.
 */
#include "beauty/preview_beauty.h"

#include <QScopeGuard>

namespace {

void log(const QString &line) {
    if (!line.isEmpty()) qInfo().noquote() << line;
}

} // namespace

PreviewBeauty::PreviewBeauty(BeautyService &beauty, std::chrono::milliseconds limit) : beauty_(beauty), limit_(limit) {
    clock_.start();
}

QCoro::Task<QImage> PreviewBeauty::request(QByteArray jpeg, PhotoLook look, QString source) {
    if (running_ || isBusy() || !look.changesPhotos()) co_return QImage();
    running_ = true;
    try {
        auto limited = async::withTimeout(run(jpeg, look, source), limit_);
        co_return co_await limited;
    } catch (const async::TimedOut &) {
        // If run() has ended by now, nothing is left to wait for and late_ stays false.
        late_ = running_;
        pace_.timedOut(now());
        latest_ = retouchNote("failed: too slow");
        log("[PreviewBeauty] 原生任务超时，显示原图并等待真实完成，不再排队");
    } catch (const std::exception &error) {
        log(pace_.failed(now()));
        latest_ = retouchNote(QStringLiteral("failed: ") + error.what());
    }
    co_return QImage();
}

QCoro::Task<QImage> PreviewBeauty::run(QByteArray jpeg, PhotoLook look, QString source) {
    // Clears both flags on success and on an exception alike, even after request() has given up.
    const auto end = qScopeGuard([this] { running_ = late_ = false; });
    const PreviewPace::Time started = now();
    if (!worker_) {
        auto loading = beauty_.engine();
        const auto engine = co_await loading;
        worker_ = std::make_unique<EngineWorker>(engine, 4, std::nullopt);
    }
    auto job = worker_->retouchFrame(jpeg, liveParams(look, pace_.side()), source);
    const EngineContext::Frame frame = co_await job;
    latest_ = retouchNote("faces=" + QString::number(frame.faces));
    // A late frame was already counted as a timeout, so it must not reset the failures.
    if (!late_) log(pace_.succeeded(started, now(), frame.faces));
    co_return frame.picture;
}

void PreviewBeauty::stop() {
    if (worker_) worker_->releaseEngine();
}
