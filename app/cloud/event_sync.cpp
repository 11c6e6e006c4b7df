/*
 * Keeps the booth's events and the server's alike: an exchange reads the shared events, merges
 * them into EventService and sends the result back when needed. A 30 s timer, an 8 s timer after a
 * failure and each change of the events lead to sync, which notes the wish in isWanted_ and lets
 * running_ run syncAll. sentOver_ holds the connection over which the list went out, or -1 if it
 * has to go again.
 */
#include "cloud/event_sync.h"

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
        // A null is no deletion and is passed over, while a text or an object in its place ends
        // the exchange before the merge.
        if (mark->isNull()) continue;
        if (!mark->isDouble()) throw Problem("活动同步响应异常", "bad_answer", "tombstones");
        shared.deleted[mark.key()] = qint64(mark->toDouble());
    }
    return shared;
}

QJsonObject bodyFor(const EventService &service, const QJsonObject &seen) {
    QJsonArray events;
    for (const Event &event : service.events())
        events << toCloudJson(event);
    QJsonObject deleted;
    for (auto mark = service.deletedEvents().begin(); mark != service.deletedEvents().end(); ++mark)
        deleted[mark.key()] = *mark;
    QJsonObject body{{"events", events}, {"deletedIds", deleted}};
    // Revision and scope go back as the server gave them, and stay out if they are missing or of
    // another type.
    if (seen["revision"].isDouble()) body["baseRevision"] = seen["revision"];
    if (seen["syncScope"].isString()) body["syncScope"] = seen["syncScope"];
    return body;
}

} // namespace

EventSync::EventSync(VendorApi &api, EventService &events) : api_(api), events_(events) {
    retry_.setSingleShot(true);
    retry_.setInterval(8s);
    pull_.start(30s);
    for (QTimer *timer : {&pull_, &retry_})
        connect(timer, &QTimer::timeout, this, &EventSync::startSync);
    connect(&events, &EventService::changed, this, [this] {
        sentOver_ = -1;
        startSync();
    });
}

void EventSync::startSync() {
    async::detach(this, sync(), [](const Problem &) {});
}

QCoro::Task<> EventSync::sync() {
    isWanted_ = true;
    return running_.run([this] { return syncAll(); });
}

QCoro::Task<> EventSync::syncAll() {
    // The wish is cleared before the exchange, not after it, so a change that comes meanwhile
    // brings another round.
    while (std::exchange(isWanted_, false)) {
        try {
            co_await exchange();
        } catch (const Problem &problem) {
            if (problem.code() != VendorGate::away) // which has told it
                qWarning().noquote() << "[EventService] 活动同步失败:" << problem.logged();
            retry_.start();
            break;
        }
    }
}

QCoro::Task<> EventSync::exchange() {
    co_await events_.load();
    if (!api_.isCloudReady()) co_return;
    const int connection = api_.connection();
    auto reading = api_.askAsMachine({.path = "/api/events", .limit = 15s});
    const QJsonObject answer = co_await reading;
    api_.checkConnection(connection);
    auto merging = events_.merge(sharedFrom(answer));
    const bool isNews = co_await merging;
    // Without news the list still goes out once for each new connection, and after a local change,
    // which has set sentOver_ to -1.
    if (!isNews && sentOver_ == connection) co_return;

    api_.checkConnection(connection);
    sentOver_ = connection; // unless it changes meanwhile
    auto writing =
        api_.askAsMachine({.method = "POST", .path = "/api/events", .body = bodyFor(events_, answer), .limit = 15s});
    try {
        const QJsonObject written = co_await writing;
        if (!json::flag(written, u"ok")) throw Problem("活动同步响应异常", "bad_answer");
    } catch (const Problem &) {
        // The server has not confirmed the list, so the next round must send it even if the merge
        // brings no news.
        sentOver_ = -1;
        throw;
    }
}
