/*
 * Exchanges the store's events with the server in rounds. A timer every 30 seconds, a change of
 * the local list, a caller of sync or the retry timer asks for a round; isWanted_ gathers such
 * wishes and syncAll works them off. A round loads and claims the local events, reads the server's
 * list, merges it, and writes the result back if there was news or sentOver_ isn't the present
 * connection. The order matters: claims decide what is taken from the answer and what is sent.
 */
#include "cloud/sync/event_sync.h"

#include "base/json.h"

using namespace std::chrono_literals;

namespace {

// A deletion whose time can't be read may be newer than all we know: then nothing of the answer is used.
SharedEvents sharedFrom(const QJsonObject &answer) {
    SharedEvents shared;
    for (const QJsonValue &event : json::array(answer, u"events"))
        if (event.isObject()) shared.events << event.toObject();
    const QJsonObject deleted = json::object(answer, u"tombstones");
    for (auto mark = deleted.begin(); mark != deleted.end(); ++mark) {
        if (mark->isNull()) continue;
        if (!mark->isDouble()) throw Problem("活动同步响应异常", "bad_answer", "tombstones");
        shared.deleted[mark.key()] = qint64(mark->toDouble());
    }
    return shared;
}

} // namespace

EventSync::EventSync(VendorApi &api, EventService &events, EventOwners &owners)
    : api_(api), events_(events), owners_(owners) {
    retry_.setSingleShot(true);
    retry_.setInterval(8s);
    pull_.start(30s);
    for (QTimer *timer : {&pull_, &retry_})
        connect(timer, &QTimer::timeout, this, &EventSync::startSync);
    connect(&events, &EventService::changed, this, [this] {
        // Without this the next exchange would read, find nothing new from elsewhere and end
        // without sending the change.
        sentOver_ = -1;
        async::detach(this, claimOwn(), [](const Problem &) {}); // an exchange may be waiting for its answer
        startSync();
    });
}

void EventSync::startSync() {
    async::detach(this, sync(), [](const Problem &) {});
}

QCoro::Task<> EventSync::sync() {
    // Set before running_ is asked, so that a round already under way finds the wish when it tests
    // the loop again.
    isWanted_ = true;
    return running_.run([this] { return syncAll(); });
}

QCoro::Task<> EventSync::syncAll() {
    // The wish is cleared before the round, not after: three wishes during one exchange leave the
    // flag true and give one more round, not three.
    while (std::exchange(isWanted_, false)) {
        try {
            co_await exchange();
        } catch (const Problem &problem) {
            if (problem.code() != VendorGate::away) // which has told it
                qWarning().noquote() << "[EventService] 活动同步失败:" << problem.logged();
            // The problem ends here: callers of sync see a normal end, and the timer tries again
            // after 8 seconds.
            retry_.start();
            break;
        }
    }
}

// Also without a line: whoever signs in next gets nothing of them.
QCoro::Task<> EventSync::claimOwn() {
    if (api_.storeId().isEmpty()) co_return;
    // Deleted events are claimed too, since listFor leaves out a deletion whose id isn't the
    // store's.
    QStringList own = events_.deletedEvents().keys();
    for (const Event &event : events_.events())
        own << event.id;
    auto claiming = owners_.claim(own, api_.storeId());
    co_await claiming;
}

QCoro::Task<> EventSync::exchange() {
    co_await events_.load();
    co_await claimOwn();
    if (!api_.isCloudReady()) co_return;
    const int connection = api_.connection();
    const QString store = api_.storeId();
    auto asking = api_.askAsMachine({.path = "/api/events", .limit = 15s});
    const QJsonObject answer = co_await asking;
    api_.checkConnection(connection);
    auto reading = readFor(store, answer);
    const SharedEvents others = co_await reading;
    auto merging = events_.merge(others);
    const bool isNews = co_await merging;
    // With sentOver_ at 3 on connection 3 and no news, the round ends after reading; on connection
    // 4 the list is written again.
    if (!isNews && sentOver_ == connection) co_return;

    api_.checkConnection(connection);
    // Set before the wait for the answer: a change during it puts -1 here, which stays and makes
    // the next round write again.
    sentOver_ = connection; // unless it changes meanwhile
    // A copy, so that noteTold gets the events as they were sent, whatever changes during the
    // write.
    QList<Event> told = events_.events();
    told.removeIf([&](const Event &event) { return !owners_.isOf(event.id, store); });
    QJsonObject body = listFor(store, told);
    if (answer["revision"].isDouble()) body["baseRevision"] = answer["revision"];
    if (answer["syncScope"].isString()) body["syncScope"] = answer["syncScope"];
    auto writing = api_.askAsMachine({.method = "POST", .path = "/api/events", .body = body, .limit = 15s});
    try {
        const QJsonObject written = co_await writing;
        if (!json::flag(written, u"ok")) throw Problem("活动同步响应异常", "bad_answer");
    } catch (const Problem &) {
        sentOver_ = -1;
        throw;
    }
    auto noting = events_.noteTold(told);
    co_await noting;
}

// What the answer says of the store's events. Those that no other store has had are its own from now on.
QCoro::Task<SharedEvents> EventSync::readFor(QString store, QJsonObject answer) {
    SharedEvents others = sharedFrom(answer);
    others.events.removeIf([&](const QJsonObject &event) { return !owners_.isOf(event["eventId"].toString(), store); });
    others.deleted.removeIf([&](const auto &mark) { return !owners_.isOf(mark.key(), store); });
    QStringList shared = others.deleted.keys();
    for (const QJsonObject &event : std::as_const(others.events))
        shared << event["eventId"].toString();
    auto claiming = owners_.claim(shared, store);
    co_await claiming;
    co_return others;
}

QJsonObject EventSync::listFor(const QString &store, const QList<Event> &told) const {
    QJsonArray events;
    for (const Event &event : told)
        events << toCloudJson(event);
    QJsonObject deleted;
    for (auto mark = events_.deletedEvents().begin(); mark != events_.deletedEvents().end(); ++mark)
        if (owners_.isOf(mark.key(), store)) deleted[mark.key()] = *mark;
    return {{"events", events}, {"deletedIds", deleted}};
}
