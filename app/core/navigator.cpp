#include "core/navigator.h"

void Navigator::openRoute(const QString &route, const QVariantMap &arguments) {
    if (push(route, arguments)) emit changed();
}

QCoro::Task<QVariant> Navigator::askRoute(QString route, QVariantMap arguments) {
    const int page = push(route, arguments);
    if (!page) co_return QVariant();
    QPromise<QVariant> &promise = waiting_[page];
    promise.start();
    const QFuture<QVariant> result = promise.future();
    emit changed();
    co_return co_await result;
}

void Navigator::replaceRoute(const QString &route, const QVariantMap &arguments) {
    for (qsizetype below = pages_.size() - 2; below >= 0; --below) {
        if (pages_[below].route != route || pages_[below].arguments != arguments) continue;
        while (pages_.size() > below + 1)
            remove(pages_.size() - 1, {});
        emit changed();
        return;
    }
    const qsizetype replaced = pages_.size() - 1;
    if (!push(route, arguments)) return;
    if (replaced >= 0) remove(replaced, {});
    emit changed();
}

void Navigator::enterKioskHome() {
    mode_.set(AppMode::kiosk);
    while (!pages_.isEmpty())
        remove(pages_.size() - 1, {});
    openRoute("/dashboard");
}

void Navigator::close(int page, const QVariant &result) {
    const auto found = std::find_if(pages_.begin(), pages_.end(), [page](const Page &open) { return open.id == page; });
    if (found == pages_.end()) return;
    remove(found - pages_.begin(), result);
    if (pages_.isEmpty()) push("/dashboard", {});
    emit changed();
}

void Navigator::closeTop(const QVariant &result) {
    if (!pages_.isEmpty()) close(pages_.last().id, result);
}

void Navigator::closeAll() {
    while (!pages_.isEmpty())
        remove(pages_.size() - 1, {});
    emit changed();
}

int Navigator::push(const QString &route, const QVariantMap &arguments) {
    if (!routes_.contains(route)) {
        qWarning().noquote() << "[Navigator] 没有这个页面:" << route;
        return 0;
    }
    pages_ << Page{++lastId_, route, arguments};
    return lastId_;
}

void Navigator::remove(qsizetype index, const QVariant &result) {
    const int page = pages_.takeAt(index).id;
    if (const auto waiting = waiting_.find(page); waiting != waiting_.end()) {
        QPromise<QVariant> promise = std::move(waiting->second);
        waiting_.erase(waiting);
        promise.addResult(result);
        promise.finish();
    }
}
