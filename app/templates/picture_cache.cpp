/*
 * Keeps decoded pictures in one list ordered by latest use: a hit or a new picture goes to the
 * front, and whatever exceeds the limits falls off the end.
 */
#include "templates/picture_cache.h"

#include <algorithm>

namespace {

constexpr qint64 mostPixels = 80'000'000;

} // namespace

QImage PictureCache::get(const QString &key) {
    const QMutexLocker lock(&mutex_);
    const auto found = std::find_if(entries_.begin(), entries_.end(), [&](const Entry &e) { return e.key == key; });
    if (found == entries_.end()) return {};
    std::rotate(entries_.begin(), found, found + 1);
    return entries_.first().picture;
}

void PictureCache::put(const QString &key, const QImage &picture) {
    const QMutexLocker lock(&mutex_);
    entries_.removeIf([&](const Entry &entry) { return entry.key == key; });
    entries_.prepend({key, picture});
    qint64 pixels = 0;
    // The sum starts at the newest picture, so one that alone has over 80 million pixels is
    // dropped at once, with all older ones.
    const auto tooMuch = std::find_if(entries_.begin(), entries_.end(), [&](const Entry &entry) {
        pixels += qint64(entry.picture.width()) * entry.picture.height();
        return pixels > mostPixels;
    });
    entries_.erase(tooMuch, entries_.end());
    if (entries_.size() > mostEntries_) entries_.resize(mostEntries_);
}
