#include "cameras/core/live_frame_cache.h"

using namespace std::chrono_literals;

std::chrono::milliseconds LiveFrameCache::steadyClock() {
    return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now().time_since_epoch());
}

LiveFrameCache::LiveFrameCache(Clock clock) : clock_(std::move(clock)) {}

void LiveFrameCache::put(const QString &deviceKey, const QByteArray &jpeg) {
    newest_[deviceKey] = {jpeg, clock_()};
    emit arrived(deviceKey, jpeg);
}

QByteArray LiveFrameCache::frame(const QString &deviceKey) const {
    const Frame newest = newest_.value(deviceKey);
    return listed_.contains(deviceKey) && clock_() - newest.at < 2s ? newest.jpeg : QByteArray();
}
