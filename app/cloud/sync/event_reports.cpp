/*
 * Reports each event's counters and prints to the server and takes over the prints that come back.
 * Signals and a one-minute timer put event ids into wanted_; the timer soon_ then starts
 * reportAll, which passes each one that is due to report, and from there to exchange. states_
 * remembers for each event what was told, its failures and any refusal, for the present connection
 * only, so it is reached through stateOf, which starts anew when the connection has changed. An
 * exchange keeps a fixed order: counters, baseline, comparison, sending, taking over, remembering.
 */
#include "cloud/sync/event_reports.h"

#include "base/json.h"
#include "base/worker.h"

#include <QCryptographicHash>

using namespace std::chrono_literals;

namespace {

constexpr int mostRecords = 100; // in one request
constexpr int fewRecords = 50;   // so that a thousand from elsewhere hold up no page

QDateTime timeOf(const Event &event) { return event.start.value_or(event.createdAt); }

// Serves both as the body of the request and as the value compared with State::told, so a new name
// or status is news just as a new count is.
QJsonObject countersOf(const Event &event) {
    return {{"eventId", event.id},
            {"eventName", event.name},
            {"status", eventStatusKey(event.status)},
            {"shotCount", event.shotCount},
            {"printedCount", event.printedCount}};
}

// The parts of a print that may still change after it was first seen; newOnes takes a remote
// record again when one of them differs.
bool isSame(const PrintJob &known, const PrintJob &told) {
    return known.status == told.status && known.finishedAt == told.finishedAt &&
           completedCount(known) == completedCount(told);
}

} // namespace

EventReports::EventReports(VendorApi &api, EventService &events, const EventOwners &owners, PrintHistoryStore &history,
                           QString folder)
    : api_(api), events_(events), owners_(owners), history_(history), folder_(std::move(folder)) {
    soon_.setSingleShot(true);
    connect(&soon_, &QTimer::timeout, this, [this] { async::detach(this, reportAll(), [](const Problem &) {}); });
    everyMinute_.start(1min);
    connect(&everyMinute_, &QTimer::timeout, this, &EventReports::reportRecent);
    connect(&events, &EventService::countsChanged, this, &EventReports::reportSoon);
    connect(&events, &EventService::changed, this, &EventReports::reportRecent);
}

void EventReports::reportSoon(const QString &eventId) {
    if (eventId.isEmpty() || !api_.isCloudReady()) return;
    wanted_ << eventId;
    // A running timer is not started again, so steady changes can't put the report off: with
    // changes at 0, 1 and 2 s it still goes at 3 s. The set keeps each id once.
    if (!soon_.isActive()) soon_.start(3s);
}

void EventReports::retryRefused() {
    // reportSoon touches only wanted_ and the timer, not states_, so calling it inside this loop
    // is fine. Events that had no refusal are not queued.
    for (auto &[eventId, state] : states_)
        if (!std::exchange(state.refusal, {}).isEmpty()) reportSoon(eventId);
    emit refusalsChanged();
}

QMap<QString, QString> EventReports::refusals() const {
    QMap<QString, QString> refusals;
    for (const auto &[eventId, state] : states_)
        if (!state.refusal.isEmpty()) refusals[eventId] = state.refusal;
    return refusals;
}

void EventReports::reportSince(const QDateTime &oldest) {
    if (!api_.isCloudReady()) return;
    const qint64 yesterday = QDateTime::currentDateTime().addDays(-1).toMSecsSinceEpoch();
    for (const Event &event : events_.events()) {
        if (timeOf(event) < oldest) continue;
        // A fresh state has told nothing, so after a start or a change of connection every event
        // in the time span counts as news.
        const bool isNews = stateOf(event.id).told != countersOf(event);
        // updatedAt is compared in milliseconds since the epoch; an event without it counts as
        // long ended.
        const bool hasJustEnded = !isOpen(event.status) && event.updatedAt.value_or(0) > yesterday;
        if (isNews || event.status == EventStatus::Ongoing || hasJustEnded) reportSoon(event.id);
    }
}

// Another server, store or token begins anew.
EventReports::State &EventReports::stateOf(const QString &eventId) {
    if (std::exchange(connection_, api_.connection()) != api_.connection()) {
        // isRunning survives, because the report under way still ends by itself and must not get a
        // second one beside it.
        for (auto &[id, state] : states_)
            state = State{.isRunning = state.isRunning};
        emit refusalsChanged();
    }
    return states_[eventId];
}

QCoro::Task<> EventReports::reportAll() {
    // Taking the whole set leaves wanted_ empty for wishes that come during the waits below; they
    // get a later round.
    const QSet<QString> wanted = std::exchange(wanted_, {});
    for (const QString &eventId : wanted) {
        // Still in its pause after a failure: the id goes back and is looked at again when the
        // timer next fires.
        if (Clock::now() < stateOf(eventId).next) {
            wanted_ << eventId;
            continue;
        }
        auto reporting = report(eventId);
        co_await reporting;
    }
    if (!wanted_.isEmpty() && !soon_.isActive()) soon_.start(5s);
}

QCoro::Task<bool> EventReports::report(QString eventId) {
    if (!api_.isCloudReady() || !stateOf(eventId).refusal.isEmpty()) co_return false;
    // Two exchanges of one event would work on the same known prints and the same file, so the
    // second waits for a later round.
    if (stateOf(eventId).isRunning) {
        reportSoon(eventId);
        co_return false;
    }
    const Event *const found = events_.find(eventId);
    if (!found || !owners_.isOf(eventId, api_.storeId())) co_return false;
    // A copy, since the pointer may not outlast the waits that follow.
    const Event event = *found;
    stateOf(eventId).isRunning = true;
    // Clears the mark on each way out, also after a failure; otherwise the event would never be
    // reported again.
    const auto end = qScopeGuard([this, eventId] { stateOf(eventId).isRunning = false; });
    auto exchanging = exchange(event);
    try {
        co_await exchanging;
    } catch (const std::exception &error) {
        noteFailure(eventId, Problem::of(error));
        co_return false;
    }
    stateOf(eventId).failures = 0;
    stateOf(eventId).next = {};
    co_return true;
}

QCoro::Task<> EventReports::exchange(Event event) {
    const int connection = api_.connection();
    auto telling = tellCounters(event, connection);
    co_await telling;

    co_await history_.load();
    // This has to come before takeOver, which overwrites the event's printed count with the one
    // from the history.
    auto settling = history_.setBaselineIfAbsent(event.id, int(event.printedCount));
    co_await settling;
    std::shared_ptr<KnownPrints> &kept = stateOf(event.id).known;
    if (!kept) kept = std::make_shared<KnownPrints>();
    // The worker shares ownership, so the known prints live on even if stateOf drops them from the
    // state meanwhile. Both worker steps get copies or this pointer and touch no member.
    const std::shared_ptr<KnownPrints> known = kept;
    const QString file = snapshotOf(event.id);
    const auto compare = [known, file, jobs = history_.history().of(PrintHistory::Subject::Event, event.id)] {
        return comparePrints(*known, file, jobs);
    };
    auto comparing = async::inWorker(compare);
    PrintNews news = co_await comparing;

    auto sending = send(event.id, news, connection);
    co_await sending;
    auto taking = takeOver(event, news, connection);
    news.revision = co_await taking;
    // Comes last on purpose: if sending or taking over fails, nothing is remembered as done, and
    // the next report compares with the old state.
    const auto remember = [known, file, news] { rememberPrints(*known, file, news); };
    auto remembering = async::inWorker(remember);
    co_await remembering;
}

QCoro::Task<> EventReports::tellCounters(Event event, int connection) {
    const QJsonObject counters = countersOf(event);
    if (stateOf(event.id).told == counters) co_return;
    auto telling =
        api_.askAsMachine({.method = "POST", .path = "/api/machine/counters", .body = counters, .limit = 15s});
    const QJsonObject answer = co_await telling;
    api_.checkConnection(connection);
    if (!json::flag(answer, u"ok")) throw Problem("活动计数响应异常", "bad_answer");
    // Noted only after the server's ok and the check of the connection, so a failed report or one
    // to a former server leaves the counters as news.
    stateOf(event.id).told = counters;
    qInfo().noquote() << QStringLiteral("[CloudUpload] 📊 计数已上报: %1 (拍%2/印%3)")
                             .arg(event.id)
                             .arg(event.shotCount)
                             .arg(event.printedCount);
}

QCoro::Task<> EventReports::send(QString eventId, PrintNews news, int connection) {
    QJsonObject body{{"eventId", eventId},
                     {"completedCopies", news.completedCopies},
                     {"legacyBaseline", history_.history().baseline(eventId).value_or(0)}};
    // 250 records go out as 100, 100 and 50. With no records one request still goes if isReported
    // is false, to bring the copies and the baseline; otherwise none goes.
    for (qsizetype sent = 0; sent < news.records.size() || (sent == 0 && !news.isReported); sent += mostRecords) {
        QJsonArray some;
        for (qsizetype i = sent; i < std::min(news.records.size(), sent + mostRecords); ++i)
            some << news.records[i];
        body["records"] = some;
        auto sending =
            api_.askAsMachine({.method = "POST", .path = "/api/machine/print-records", .body = body, .limit = 20s});
        co_await sending;
        api_.checkConnection(connection);
    }
}

QList<PrintJob> EventReports::newOnes(const QJsonArray &records, qsizetype first, const Event &event) const {
    QList<PrintJob> printed;
    for (qsizetype i = first; i < std::min(records.size(), first + fewRecords); ++i) {
        const auto job = fromSharedPrint(records[i].toObject(), event.id, event.name);
        const PrintJobRef known = job ? history_.history().byKey(job->recordId) : nullptr;
        // A record is taken if its id is new here, or if it is known as remote and has changed.
        // The booth's own prints are thus never overwritten by what the server sends back.
        if (job && (!known || (known->remote && !isSame(*known, *job)))) printed << *job;
    }
    return printed;
}

// What other booths have printed. Ours come back as well, and are known.
QCoro::Task<qint64> EventReports::takeOver(Event event, PrintNews news, int connection) {
    QUrlQuery query;
    query.addQueryItem("eventId", event.id);
    query.addQueryItem("after", QString::number(news.revision));
    auto reading = api_.askAsMachine({.path = "/api/machine/print-records", .query = query, .limit = 20s});
    const QJsonObject answer = co_await reading;
    api_.checkConnection(connection);
    const QJsonArray entries = json::array(answer, u"events");
    for (const QJsonValue &value : entries) {
        const QJsonObject entry = value.toObject();
        // An entry without a revision leaves the last one standing, so the next question doesn't
        // begin from the start.
        news.revision = json::integer(entry, u"revision", news.revision);
        const int baseline = int(json::integer(entry, u"legacyBaseline"));
        const QJsonArray records = json::array(entry, u"records");
        // Runs at least once, so that a baseline without records is taken over too. 120 records
        // are taken in steps that begin at 0, 50 and 100.
        for (qsizetype first = 0; first == 0 || first < records.size(); first += fewRecords) {
            auto taking = history_.takeRemote(event.id, newOnes(records, first, event), baseline);
            co_await taking;
        }
    }
    // Set even if nothing came back, so the event's count agrees with the history after each
    // exchange.
    events_.setPrintedCount(event.id, history_.history().printedCopies(event.id));
    co_return news.revision;
}

// What the server refuses, it refuses until somebody has changed the store, the booth or the account.
void EventReports::noteFailure(const QString &eventId, const Problem &problem) {
    // A change of connection or a stop is no failure of the event: it costs no pause and isn't
    // queued again from here.
    if (problem.code() == VendorApi::connectionChanged || problem.code() == HttpClient::stopped) return;
    State &state = stateOf(eventId);
    const int status = VendorApi::refusalStatus(problem);
    // With a refusal set, report returns at once and the id isn't queued here, until retryRefused
    // or a new connection clears it.
    if (status == 400 || status == 401 || status == 403) {
        state.refusal = problem.text();
        emit refusalsChanged();
        qWarning().noquote() << "[CloudUpload] 活动" << eventId
                             << "计数同步已暂停（归属/授权错误不再重试）:" << problem.logged();
        return;
    }
    // The first failure in a row asks pauseAfter for 2, the second for 3; a success sets the count
    // back to 0.
    const auto pause = pauseAfter(++state.failures + 1);
    state.next = Clock::now() + pause;
    wanted_ << eventId;
    // If the timer already runs it may fire before the pause is over; state.next then makes
    // reportAll put the id back.
    if (!soon_.isActive()) soon_.start(pause);
    if (problem.code() != VendorGate::away) // which has told it
        qWarning().noquote() << "[CloudUpload] 计数同步失败，" << pause.count() << "s后重试:" << problem.logged();
}

QString EventReports::snapshotOf(const QString &eventId) const {
    // Server, machine, store and event together name the file, so what one server or store has is
    // never taken for another's. The hash turns addresses and ids of any length into 64 hex digits
    // that suit a file name, and the same four give the same file after a restart.
    const QString key = api_.base() + "|" + api_.machineId() + "|" + api_.storeId() + "|" + eventId;
    return folder_ + "/sync-" + QCryptographicHash::hash(key.toUtf8(), QCryptographicHash::Sha256).toHex() + ".json";
}
