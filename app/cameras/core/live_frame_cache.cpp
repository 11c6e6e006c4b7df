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

bool LiveFrameCache::isFresh(const QString &deviceKey) const {
    const auto newest = newest_.find(deviceKey);
    return listed_.contains(deviceKey) && newest != newest_.end() && clock_() - newest->at < 2s;
}
