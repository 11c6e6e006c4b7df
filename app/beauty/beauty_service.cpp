#include "beauty/beauty_service.h"

#include "base/worker.h"
#include "pictures/photo_codec.h"

using namespace std::chrono_literals;

static const auto operatorsLimit = 45s; // for one photo; guests get another retouch much earlier

QCoro::Task<bool> BeautyService::isReady() {
    try {
        auto loading = engine();
        const auto loaded = co_await loading;
        auto asking = async::inWorker([loaded] { return loaded->faceDetectionReady(); });
        co_return co_await asking;
    } catch (const std::exception &) { // told by whoever wanted to retouch
        co_return false;
    }
}

QCoro::Task<QByteArray> BeautyService::processImage(PhotoLook look, QByteArray jpeg) {
    if (!look.changesPhotos()) co_return jpeg;
    const auto end = countAsAtWork();
    auto processing = process(look, jpeg, 0);
    co_return co_await processing;
}

QCoro::Task<QByteArray> BeautyService::processByEngine(PhotoLook look, QByteArray jpeg) {
    if (!look.changesPhotos()) co_return jpeg;
    const auto end = countAsAtWork();
    auto processing = engine_.processWithin(operatorsLimit, look, jpeg);
    co_return co_await processing;
}

QCoro::Task<QByteArray> BeautyService::process(PhotoLook look, QByteArray jpeg, size_t first) {
    std::exception_ptr problem; // the engine's: the others only stand in for it
    for (size_t i = first; i < processors_.size(); ++i) {
        try {
            auto processing = processors_[i]->process(look, jpeg);
            const QByteArray photo = co_await processing;
            co_return photo;
        } catch (const std::exception &error) {
            if (!problem) problem = std::current_exception();
            if (i + 1 < processors_.size()) qWarning().noquote() << "[BeautyService] 改用备用处理:" << error.what();
        }
    }
    std::rethrow_exception(problem);
}

QCoro::Task<BeautyService::Preview> BeautyService::preview(PhotoLook look, QByteArray jpeg, int side) {
    // The engine looks for faces only when there is something to do for them.
    if (!hasBeauty(look.retouch)) look.retouch.neutralGraySmoothing = 0.01;
    Preview preview;
    QByteArray photo;
    try {
        if (!previews_) {
            auto loading = engine();
            const auto engine = co_await loading;
            if (!previews_) previews_ = std::make_unique<EngineWorker>(engine, 0, operatorsLimit);
        }
        // As guests' photos, not as a live frame: that one's quick search misses people who stand further away.
        auto run = previews_->retouch(jpeg, photoParams(look, side));
        const EngineContext::Photo retouched = co_await run;
        photo = retouched.jpeg;
        preview.faces = retouched.faces;
        preview.bodies = retouched.bodies;
        if (preview.faces == 0) { // nobody is there, or nothing that could find them
            const bool canLook = co_await isReady();
            if (!canLook) preview.faces = -1;
        }
    } catch (const std::exception &error) {
        qWarning().noquote() << "[BeautyService] 预览改用备用处理:" << error.what();
    }
    if (photo.isEmpty()) {
        auto processing = process(look, jpeg, 1);
        photo = co_await processing;
    }
    auto reading = async::inWorker([photo, side] { return decodePhoto(photo, side); });
    preview.picture = co_await reading;
    co_return std::move(preview);
}

void BeautyService::endPreviews() {
    if (previews_) previews_->releaseEngine();
}
