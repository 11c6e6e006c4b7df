/*
 * Fetches and creates what belongs to an event's blessing videos: its links, its table codes and
 * the videos on its wall. Links and codes are asked for with the machine's identity, while walls
 * go through readWall(), which sends its own request through the API's gate. Answers become plain
 * records, and the addresses in them pass link(), which empties whatever is no web address.
 * count() reads many walls through a few coroutines that share one Counting.
 */
#include "cloud/core/blessing_videos.h"

#include "base/json.h"
#include "core/server_address.h"

namespace {

const QString wallPath = QStringLiteral("/api/video/wall");

// QUrlQuery leaves a plus sign as it is, and servers commonly read that as a space. Encoded
// beforehand, "a+b" arrives as "a%2Bb".
QString encoded(const QString &text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); }

QUrlQuery ofEvent(const QString &eventId) {
    QUrlQuery query;
    query.addQueryItem("eventId", encoded(eventId));
    return query;
}

// Missing counts as empty; anything else is no list of this server's.
QJsonArray listIn(const QJsonObject &answer, QStringView key) {
    const QJsonValue value = answer[key];
    if (!value.isArray() && !value.isNull() && !value.isUndefined())
        throw Problem("服务器返回格式异常", "no_json", key.toString());
    return value.toArray();
}

void log(const char *name, const Problem &problem) {
    if (problem.code() != VendorGate::away) // the gate has told it
        qWarning().noquote() << "[VendorApi]" << name << "异常:" << problem.logged();
}

} // namespace

// Shared by the coroutines of one count(): each takes the event at next and moves it on, so none
// is read twice.
struct BlessingVideos::Counting {
    QStringList eventIds;
    qsizetype next = 0;
    Counts counts;
    std::optional<Problem> problem; // the first one
};

// Logs a problem under the given name and throws it on, so callers needn't log it themselves.
QCoro::Task<QJsonObject> BlessingVideos::ask(const char *name, VendorCall call) {
    auto asking = api_.askAsMachine(call);
    try {
        co_return co_await asking;
    } catch (const Problem &problem) {
        log(name, problem);
        throw;
    }
}

// Asks for the status, then has the server make or update the entry, and asks for the status again
// if the entry was new.
QCoro::Task<BlessingEntry> BlessingVideos::entry(QString eventId, QString eventName) {
    const VendorCall reading{.path = "/api/video/machine/status", .query = ofEvent(eventId)};
    QJsonObject status;
    auto asking = api_.askAsMachine(reading);
    try {
        status = co_await asking;
    } catch (const Problem &problem) {
        // A refusal by the server isn't the end: status stays empty, the event counts as unknown,
        // and the call below tries to create it. Any other problem is thrown on.
        if (VendorApi::refusalStatus(problem) == 0) {
            log("fetchVideoStatus", problem);
            throw;
        }
    }
    const bool isKnown = !link(status, u"guestUrl").isEmpty();
    // Starts as the status, so that a known event keeps its links if the second call fails. An
    // unknown one has none to fall back on, and the problem is thrown.
    QJsonObject links = status;
    const VendorCall making{.method = "POST",
                            .path = "/api/video/machine/ensure",
                            .body = {{"eventId", eventId}, {"eventName", eventName}}};
    auto ensuring = ask("ensureVideoEvent", making); // also brings a name that was corrected
    try {
        links = co_await ensuring;
    } catch (const Problem &) {
        if (!isKnown) throw;
    }
    // For a new entry the first status held nothing, so the counts and the print address need a
    // second look. If that fails, the counts are 0 and the print address is built below.
    if (!isKnown) {
        auto askingAgain = ask("fetchVideoStatus", reading);
        try {
            status = co_await askingAgain;
        } catch (const Problem &) { // the links are there, and a new entry counts nothing
        }
    }
    BlessingEntry entry{link(links, u"guestUrl"), link(links, u"wallUrl"), link(status, u"printUrl"),
                        json::text(links, u"shortCode")};
    if (entry.print.isEmpty()) entry.print = QUrl(api_.base() + "/vprint/" + encoded(eventId));
    entry.videos = int(json::number(status, u"videoCount"));
    entry.tableCodes = int(json::number(status, u"codeCount"));
    entry.usedCodes = int(json::number(status, u"usedCount"));
    co_return std::move(entry);
}

QCoro::Task<QList<TableCode>> BlessingVideos::tableCodes(QString eventId) {
    const VendorCall call{.path = "/api/video/machine/codes", .query = ofEvent(eventId)};
    auto asking = ask("fetchVideoCodes", call);
    const QJsonObject answer = co_await asking;
    QList<TableCode> codes;
    for (const QJsonValue &entry : listIn(answer, u"codes")) {
        const QJsonObject code = entry.toObject();
        codes << TableCode{json::text(code, u"code"), json::text(code, u"tableNo"), link(code, u"url")};
    }
    co_return std::move(codes);
}

QCoro::Task<BlessingVideos::MadeCodes> BlessingVideos::makeTableCodes(QString eventId, int count, QString prefix) {
    const VendorCall call{.method = "POST",
                          .path = "/api/video/machine/codes/batch",
                          .body = {{"eventId", eventId}, {"count", count}, {"tablePrefix", prefix}},
                          .once = true};
    auto asking = ask("generateVideoCodes", call);
    const QJsonObject answer = co_await asking;
    const int made = int(listIn(answer, u"added").size());
    // Without a total in the answer, the number just made stands in: 20 added codes give a total
    // of 20.
    co_return MadeCodes{made, int(json::number(answer, u"codeCount", made))};
}

QCoro::Task<QList<BlessingVideo>> BlessingVideos::wall(QString eventId) {
    // Logs here rather than in readWall(), because count() calls that for many events and logs
    // only the first problem.
    auto reading = readWall(eventId);
    try {
        co_return co_await reading;
    } catch (const Problem &problem) {
        log("fetchVideoWall", problem);
        throw;
    }
}

// Everybody may see a wall, so it is asked for without tokens.
QCoro::Task<QList<BlessingVideo>> BlessingVideos::readWall(QString eventId) {
    HttpRequest request{.address = QUrl(api_.base() + wallPath)};
    request.address.setQuery(ofEvent(eventId));
    // The gate gets the wall's path along with the base; retryNow() names the same path to wake
    // the walls.
    auto passing = api_.gate.pass(
        api_.base(), [this, request] { return walls_.send(request); }, wallPath);
    const HttpAnswer answer = co_await passing;
    const auto record = json::parseObject(answer.body);
    // An error page and an unreadable body end alike; the HTTP status goes along for the log.
    if (!record || answer.status != 200)
        throw Problem("服务器返回格式异常", "no_json", "HTTP " + QString::number(answer.status));
    QList<BlessingVideo> videos;
    for (const QJsonValue &entry : listIn(*record, u"videos")) {
        const QJsonObject video = entry.toObject();
        // Skipped here, so expired videos are missing from the wall and from count() alike.
        if (json::text(video, u"status") == "expired") continue;
        videos << BlessingVideo{json::text(video, u"guestName"), json::text(video, u"tableNo"),
                                json::text(video, u"createdAt"), int(json::number(video, u"duration")),
                                link(video, u"playUrl"),         link(video, u"dlUrl")};
    }
    co_return std::move(videos);
}

QUrl BlessingVideos::wallPage(const QString &eventId) const { return QUrl(api_.base() + "/vw/" + encoded(eventId)); }

// Each one's ten seconds begin when it is sent, so no more are sent than there are connections. The sixth is for the
// wall that somebody opens meanwhile.
QCoro::Task<BlessingVideos::Counts> BlessingVideos::count(QStringList eventIds) {
    constexpr int atOnce = 5;
    const auto counting = std::make_shared<Counting>();
    counting->eventIds = eventIds;
    std::vector<QCoro::Task<>> running;
    // Each task starts at once. With 12 events five walls are read together, and whichever task
    // finishes takes the sixth, and so on; with three events two tasks end immediately.
    for (int i = 0; i < atOnce; ++i)
        running.push_back(countNext(counting));
    // All must have ended before the counts are complete. A wall that fails doesn't stop them,
    // since countNext() catches its problem.
    for (QCoro::Task<> &task : running)
        co_await task;
    if (counting->problem) log("fetchVideoWall", *counting->problem);
    co_return Counts(counting->counts);
}

QCoro::Task<> BlessingVideos::countNext(std::shared_ptr<Counting> counting) {
    while (counting->next < counting->eventIds.size()) {
        // Moved on before the wait, so the next coroutine finds another event.
        const QString eventId = counting->eventIds[counting->next++];
        auto reading = readWall(eventId);
        try {
            const QList<BlessingVideo> videos = co_await reading;
            // An event with an empty wall gets no entry, and neither does one that couldn't be
            // read; only unread tells that there were such failures.
            if (!videos.isEmpty()) counting->counts.videos[eventId] = int(videos.size());
        } catch (const Problem &problem) {
            ++counting->counts.unread;
            if (!counting->problem) counting->problem = problem;
        }
    }
}

// Machine calls and walls pass the gate under different addresses, so both are woken.
void BlessingVideos::retryNow() {
    api_.gate.retryNow(api_.base());
    api_.gate.retryNow(api_.base() + wallPath);
}

// The server may name an address or only a path, and what it says ends in a browser.
QUrl BlessingVideos::link(const QJsonObject &record, QStringView key) const {
    const QString text = json::text(record, key);
    if (text.isEmpty()) return {};
    // A path such as "/w/1" is put on the server's host, while a full address replaces the base.
    // Other schemes, such as "file:", are then turned into an empty URL.
    const QUrl address = QUrl(api_.base()).resolved(QUrl(text));
    return isWebAddress(address) ? address : QUrl();
}
