#include "beauty/large_photo.h"

#include "base/worker.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

void LargePhoto::make(bool withLook) {
    const QByteArray photo = photo_();
    if (photo.isEmpty()) return;
    drop();
    state_ = withLook ? "beauty_large_busy" : "";
    emit changed();
    async::detach(this, makeNow(this, photo, request_, withLook), [this, request = request_](const Problem &) {
        if (request != request_) return;
        state_ = "beauty_large_failed";
        emit changed();
    });
}

QCoro::Task<> LargePhoto::makeNow(QPointer<LargePhoto> self, QByteArray photo, int request, bool withLook) {
    struct Source {
        QImage picture;
        QByteArray jpeg;
    };
    auto reading = async::inWorker([photo]() -> Source {
        const QImage picture = decodePhoto(photo, EngineProcessor::fullSide);
        return {picture, photoFormat(photo) == "jpeg" ? photo : compressJpeg(picture, 97)};
    });
    const Source source = co_await reading;
    if (!self || request != self->request_) co_return;
    self->original_ = source.picture;
    emit self->changed();
    if (!withLook) co_return;
    auto processing = self->beauty_.processImage(self->settings_.look(), source.jpeg);
    const QByteArray processed = co_await processing;
    auto showing = async::inWorker([processed] { return decodePhoto(processed, EngineProcessor::fullSide); });
    const QImage picture = co_await showing;
    if (!self || request != self->request_) co_return;
    self->result_ = picture;
    self->state_ = "beauty_large_ready";
    emit self->changed();
}

void LargePhoto::drop() {
    ++request_;
    original_ = result_ = {};
    state_.clear();
    emit changed();
}
