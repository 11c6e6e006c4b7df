/*
 * Keeps the stack of open pages and settles who may leave it. Opening goes through push(), which
 * lets an entrance redirect the route; leaving goes through remove(), which also drops the page's
 * question and answers whoever waits in askRoute(). Before that, asks() may hold an action back
 * and run it again from the start once the page agrees. changed() is emitted when the stack is in
 * its new state.
 */
#include "core/navigator.h"

void Navigator::setEntrance(const QString &route, Entrance entrance) {
    const bool isFirst = entrances_.emplace(route, std::move(entrance)).second;
    if (!isFirst) throw std::logic_error("two entrances for " + route.toStdString());
}

void Navigator::openRoute(const QString &route, const QVariantMap &arguments) {
    if (push(route, arguments)) emit changed();
}

QCoro::Task<QVariant> Navigator::askRoute(QString route, QVariantMap arguments) {
    const int page = push(route, arguments);
    if (!page) co_return QVariant();
    QPromise<QVariant> &promise = waiting_[page];
    promise.start();
    // Taken before changed(), since a listener may close the page at once and remove() then takes
    // the promise out of the map.
    const QFuture<QVariant> result = promise.future();
    emit changed();
    co_return co_await result;
}

void Navigator::replaceRoute(const QString &route, const QVariantMap &arguments) {
    // The search begins under the top page and needs the same route and arguments.
    qsizetype below = pages_.size() - 2;
    while (below >= 0 && (pages_[below].route != nameOf(route) || pages_[below].arguments != arguments))
        --below;
    const bool isOpen = below >= 0;
    if (!isOpen && !routes_.contains(nameOf(route))) return openRoute(route); // which says so
    const qsizetype first = isOpen ? below + 1 : std::max<qsizetype>(pages_.size() - 1, 0);
    if (asks(first, [=, this] { replaceRoute(route, arguments); })) return;
    if (!isOpen) push(route, arguments);
    // A new page is pushed before the old one goes. With A and B open, C gives A, B, C; first is 1
    // and last is 2, so only B is removed.
    const qsizetype last = isOpen ? pages_.size() : pages_.size() - 1;
    for (qsizetype page = last - 1; page >= first; --page)
        remove(page, {});
    emit changed();
}

void Navigator::enterKioskHome() {
    if (asks(0, [this] { enterKioskHome(); })) return;
    mode_.set(AppMode::kiosk);
    while (!pages_.isEmpty())
        remove(pages_.size() - 1, {});
    openRoute(startPage);
}

void Navigator::close(int page, const QVariant &result) {
    const auto found = std::find_if(pages_.begin(), pages_.end(), [page](const Page &open) { return open.id == page; });
    if (found == pages_.end()) return;
    const qsizetype index = found - pages_.begin();
    // A covered page is closed by nobody but itself.
    if (isTopmost(page) && asks(index, [=, this] { close(page, result); })) return;
    remove(index, result);
    // push() rather than openRoute(), so that changed() comes once for both steps.
    if (pages_.isEmpty()) push(startPage, {});
    emit changed();
}

void Navigator::closeAll() {
    while (!pages_.isEmpty())
        remove(pages_.size() - 1, {});
    emit changed();
}

void Navigator::askAll(std::function<void()> go) {
    if (!asks(0, [=, this] { askAll(go); })) go();
}

// Looks from the top down and puts one question at a time. `again` repeats the whole action, which
// comes back here and finds the next question.
bool Navigator::asks(qsizetype first, std::function<void()> again) {
    for (qsizetype index = pages_.size() - 1; index >= first; --index) {
        const int page = pages_[index].id;
        const auto found = questions_.find(page);
        if (found == questions_.end()) continue;
        // A copy, because the answer takes the stored one out of the map while it is still
        // running.
        const Question question = found->second; // the answer may come at once, and ends it
        if (!isTopmost(page)) {                  // people must see what is asked; those above it have nothing to say
            while (pages_.size() > index + 1)
                remove(pages_.size() - 1, {});
            emit changed();
        }
        question([=, this] {
            // With the question out of the map, again() isn't stopped by it a second time, and a
            // second answer finds nothing and returns.
            auto answered = questions_.extract(page); // silent while what was asked for happens
            if (answered.empty()) return;
            again();
            const bool stays = std::any_of(pages_.begin(), pages_.end(), [=](const Page &p) { return p.id == page; });
            if (stays) questions_.insert(std::move(answered)); // an update that doesn't come leaves the page open
        });
        return true;
    }
    return false;
}

int Navigator::push(QString route, QVariantMap arguments) {
    route = nameOf(route);
    // Only the target has to be among the routes, and its own entrance isn't asked.
    if (const auto entrance = entrances_.find(route); entrance != entrances_.end()) {
        const Target target = entrance->second(arguments);
        std::tie(route, arguments) = std::tie(target.route, target.arguments);
    }
    if (!routes_.contains(route)) {
        qWarning().noquote() << "[Navigator] 没有这个页面:" << route;
        return 0;
    }
    // Numbers start at 1 and aren't used twice, so 0 can mean that nothing opened.
    pages_ << Page{++lastId_, route, arguments};
    return lastId_;
}

void Navigator::remove(qsizetype index, const QVariant &result) {
    const int page = pages_.takeAt(index).id;
    questions_.erase(page);
    if (const auto waiting = waiting_.find(page); waiting != waiting_.end()) {
        // The promise leaves the map before it is finished, so whoever reacts to it finds this
        // page neither open nor waiting.
        QPromise<QVariant> promise = std::move(waiting->second);
        waiting_.erase(waiting);
        promise.addResult(result);
        promise.finish();
    }
}
