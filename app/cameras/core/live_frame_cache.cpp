#include "cameras/core/live_frame_cache.h"

using namespace std::chrono_literals;

std::chrono::milliseconds LiveFrameCache::steadyClock() {
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch());
}

LiveFrameCache::LiveFrameCache(Clock clock) : clock_(std::move(clock)) {}

void LiveFrameCache::put(const QString &deviceKey, const QByteArray &jpeg) {
    newest_[deviceKey] = {jpeg, clock_()};
    finishWaiting(deviceKey, jpeg);
    emit arrived(deviceKey, jpeg);
}

void LiveFrameCache::drop(const QString &deviceKey) {
    newest_.remove(deviceKey);
    finishWaiting(deviceKey, {});
}

void LiveFrameCache::finishWaiting(const QString &deviceKey, const QByteArray &jpeg) {
    const auto promise = waiting_.take(deviceKey);
    if (!promise) return;
    promise->addResult(jpeg);
    promise->finish();
}

QCoro::Task<QByteArray> LiveFrameCache::nextFrame(QString deviceKey) {
    auto &promise = waiting_[deviceKey];
    if (!promise) {
        promise = std::make_shared<QPromise<QByteArray>>();
        promise->start();
    }
    QFuture<QByteArray> frame = promise->future();
    co_return co_await frame;
}

bool LiveFrameCache::isFresh(const QString &deviceKey) const {
    const auto newest = newest_.find(deviceKey);
    return listed_.contains(deviceKey) && newest != newest_.end() && clock_() - newest->at < 2s;
}
