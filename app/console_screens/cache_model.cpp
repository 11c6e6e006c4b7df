/*
 * Clears the caches on a worker, with clearing_ turning further calls away meanwhile, and then
 * tells how much was freed.
 */
#include "console_screens/cache_model.h"

#include "base/worker.h"
#include "core/storage_tools.h"

#include <QPointer>

void CacheModel::clear() {
    if (std::exchange(clearing_, true)) return;
    emit changed();
    async::detach(this, clearNow(), [](const Problem &) {}); // never fails
}

QCoro::Task<> CacheModel::clearNow() {
    const QPointer self = this;
    // The worker has its own copy of the paths and needs nothing of the model, which may go first.
    const auto clear = [paths = paths_] { return storage::clearCache(paths); };
    auto clearing = async::inWorker(clear);
    const qint64 freed = co_await clearing;
    if (!self) co_return;
    clearing_ = false;
    emit changed();
    notices_.show(locale_.text("cache_cleared", {{"size", storage::sizeText(freed)}}), NoticeService::Success,
                  std::chrono::seconds(4));
}
