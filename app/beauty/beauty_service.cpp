#include "beauty/beauty_service.h"

#include "base/worker.h"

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
    std::exception_ptr problem; // the engine's: the others only stand in for it
    for (size_t i = 0; i < processors_.size(); ++i) {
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
