/*
 * Keeps a link between the booth's screen and guests' phones by asking a server at intervals. The
 * timer calls poll, which settles the event and starts one talk at a time; talk opens a link at
 * the welcome page, then sync sends the front page's state and receives commands. Each new command
 * runs beside the polling, and its answer goes back as an ack in a later sync. Ending a link
 * raises run_; coroutines that write the link's state compare it after waiting, so a late answer
 * can't touch a newer link.
 */
#include "cloud/core/remote_booth.h"

#include "base/json.h"
#include "base/single_flight.h"
#include "cloud/core/album_links.h"

#include <QPointer>

using namespace std::chrono_literals;

// What gets through on any line.
static QJsonArray withoutPictures(const QJsonArray &templates) {
    QJsonArray names;
    for (const QJsonValue &each : templates) {
        QJsonObject entry = each.toObject();
        entry.remove("preview");
        names << entry;
    }
    return names;
}

// The result is kept as a function, so each sync asks it anew and can tell how an upload has got
// on since. Its ten minutes count from here.
void LastResults::keep(std::function<QJsonObject()> result) {
    results_.push_back({std::move(result), QDeadlineTimer(10min)});
    hasNextBegun_ = false;
}

// Sync must call this before albumsForGone: it drops what has expired and notes whether the next
// guests have begun. After welcome, a shooting phase and welcome again it gives null, because
// hasNextBegun_ stays set until another result is kept.
QJsonValue LastResults::shownIn(const QString &phase) {
    if (phase != "welcome" && phase != "unavailable") hasNextBegun_ = true;
    std::erase_if(results_, [](const Result &each) { return each.end.hasExpired(); });
    if (phase != "welcome" || results_.empty() || hasNextBegun_) return QJsonValue::Null;
    return results_.back().state();
}

QJsonArray LastResults::albumsForGone() const {
    QJsonArray albums;
    for (const Result &each : results_) {
        // With results A and B and nobody new yet, B is still shown as the last result, so only A
        // is listed. Once the next guests begin, both are.
        if (&each == &results_.back() && !hasNextBegun_) break;
        const QJsonObject state = each.state();
        albums << QJsonObject{
            {"group", state["group"]}, {"uploadStatus", state["uploadStatus"]}, {"albumUrl", state["albumUrl"]}};
    }
    return albums;
}

RemoteBooth::RemoteBooth(VendorApi &api, const AppConfig &config, const AppModeHolder &mode,
                         std::function<std::optional<Event>()> event, Pace pace)
    : api_(api), config_(config), mode_(mode), findEvent_(std::move(event)), pace_(pace) {
    connect(&timer_, &QTimer::timeout, this, &RemoteBooth::poll);
}

void RemoteBooth::add(QObject *page, RemoteScreen screen) {
    pages_.push_back({page, std::move(screen)});
    // The page is already being destroyed when this runs, so its pointer is only compared and
    // never followed.
    connect(page, &QObject::destroyed, this, [this, page] {
        std::erase_if(pages_, [page](const Page &each) { return each.owner == page; });
        if (pages_.empty()) timer_.stop();
    });
    // Starting a running timer again would put off the next poll with each page that is added.
    if (!timer_.isActive()) timer_.start(pace_.between);
}

QJsonObject RemoteBooth::unavailable() {
    return {{"phase", "unavailable"},
            {"scope", ""},
            {"actions", QJsonArray()},
            {"title", "请留意现场屏幕"},
            {"message", "现场电脑正在其他页面操作，请稍候"},
            {"preview", QJsonValue::Null}};
}

void RemoteBooth::offerTemplates(const QJsonArray &templates, bool hasPictures) {
    if (templates != offer_.templates) offer_ = {templates, hasPictures, false};
}

// The first page added wins if several say they are in front. The pointer leads into pages_, which
// moves when pages come or go, so callers must be done with it before they wait.
const RemoteScreen *RemoteBooth::inFront() const {
    const auto page =
        std::find_if(pages_.begin(), pages_.end(), [](const Page &each) { return each.screen.isInFront(); });
    return page == pages_.end() ? nullptr : &page->screen;
}

void RemoteBooth::followEvent() {
    event_ = mode_.isKiosk() ? findEvent_() : std::nullopt;
    const bool needsAccount = event_ && !api_.isSignedIn();
    // An event without an account counts as none: the key becomes empty and an open link closes.
    // The error is set only further down, since a changed key clears it.
    if (needsAccount) event_.reset();
    const QStringList key =
        event_ ? QStringList{api_.base(), api_.storeId(), event_->id, event_->mayPrint ? "prints" : ""} : QStringList();
    // The exchange stores the new key and compares the old one. A pause after a failure belonged
    // to the old key, so it ends here and the new event is tried at once.
    if (std::exchange(key_, key) != key) {
        rest_.setRemainingTime(0);
        error_.clear();
        close();
    }
    if (needsAccount && error_.isEmpty()) {
        error_ = "请先登录账号";
        emit changed();
    }
}

void RemoteBooth::poll() {
    followEvent();
    // A request may last up to 5 s while the timer ticks every 900 ms by default, so without
    // isTalking_ several talks would overlap.
    if (isTalking_ || !event_ || !rest_.hasExpired()) return;
    isTalking_ = true;
    async::detach(this, talk(), [](const Problem &) {});
}

QCoro::Task<> RemoteBooth::talk() {
    const QPointer self = this;
    const int run = run_;
    std::optional<Problem> problem;
    try {
        const RemoteScreen *screen = inFront();
        const QJsonObject state = screen ? screen->state() : unavailable();
        if (session_.isEmpty() && state["phase"] == "welcome") { // who has begun by touch goes on so
            auto opening = open();
            co_await opening;
        }
        // The state was read before the link was opened, so the screen pointer isn't needed after
        // that wait, when its page may be gone.
        if (self && run == run_ && !session_.isEmpty()) {
            auto syncing = sync(state);
            co_await syncing;
        }
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    // The problem is held until here because isTalking_ must be cleared after success and failure
    // alike; left set, it would stop all further talks.
    if (!self) co_return;
    isTalking_ = false;
    if (problem && run == run_) fail(*problem);
}

void RemoteBooth::fail(const Problem &problem) {
    // The same text twice in a row is logged once, so a long outage doesn't fill the log. A good
    // sync clears error_, and the next failure is news again.
    const bool isNews = error_ != problem.text();
    error_ = problem.text();
    if (isNews) qWarning().noquote() << "[RemoteBooth] 遥控连接失败:" << problem.logged();
    rest_.setRemainingTime(pace_.afterFailure);
    // With 410 the server has given up the link. Closing empties session_, so a later poll at the
    // welcome page opens a new one. Close emits changed itself.
    if (VendorApi::refusalStatus(problem) == 410)
        close();
    else
        emit changed();
}

QCoro::Task<> RemoteBooth::open() {
    const QPointer self = this;
    const int run = run_;
    const QUrl origin = publicOrigin(api_, config_);
    if (origin.isEmpty()) throw Problem("远程拍摄需要可访问的公网地址", "no_public_address");
    // event_ can be read without a check: poll has just made one, and nothing has waited since.
    auto creating = ask("create", {{"eventId", event_->id}});
    const QJsonObject answer = co_await creating;
    if (!self || run != run_) co_return;
    session_ = json::text(answer, u"id");
    link_ = QUrl(origin.toString() + "/remote");
    link_.setFragment(json::text(answer, u"token")); // so it stands in no server's log
    emit opened();
}

QCoro::Task<> RemoteBooth::sync(QJsonObject state) {
    const QPointer self = this;
    const int run = run_;
    const QString phase = json::text(state, u"phase");
    // Counts a group when the welcome page is left. For welcome, unavailable, welcome and then
    // another phase, group_ rises once: the first test stops the exchange for "unavailable", so a
    // covered page doesn't count as guests beginning.
    if (phase != "unavailable" && std::exchange(isWelcoming_, phase == "welcome") && !isWelcoming_) ++group_;
    state["protocol"] = 3;
    state["group"] = group_;
    state["lastResult"] = results_.shownIn(phase);
    state["earlierAlbums"] = results_.albumsForGone();
    state["printEnabled"] = mayPrint();
    // Marked as sent before the wait, so templates offered meanwhile keep isSent false and go with
    // the next sync.
    const bool offers = !std::exchange(offer_.isSent, true);
    if (offers) state["templates"] = offer_.templates;
    QJsonArray acks;
    for (const QJsonObject &ack : std::as_const(unheard_))
        acks << ack;
    const bool isHeavy = offers && offer_.hasPictures;
    auto asking = ask("sync", {{"id", session_}, {"state", state}, {"acks", acks}}, isHeavy);
    QJsonObject answer;
    try {
        answer = co_await asking;
    } catch (const Problem &problem) {
        // Queues the names alone for the next sync, unless a newer offer has replaced this one
        // during the wait.
        if (offers && self && run == run_ && offer_.isSent) offer_ = {withoutPictures(offer_.templates), false, false};
        // A failed sync with pictures returns quietly, so fail sets no pause and the next poll
        // sends the lighter list.
        if (!isHeavy || VendorApi::refusalStatus(problem) == 410) throw;
        qInfo().noquote() << "[RemoteBooth] 模板图片未送达，手机只显示名称:" << problem.logged();
        co_return;
    }
    if (!self || run != run_) co_return;
    // Only the acks of this request are removed; those that joined unheard_ during the wait still
    // have to be sent.
    for (const QJsonValue &ack : std::as_const(acks))
        unheard_.remove(ack["id"].toString());
    // The link is shown for 5 s after each good answer, so a single slow poll doesn't take it off
    // the screen.
    heard_.setRemainingTime(5s);
    error_.clear();
    emit changed();
    for (const QJsonValue &command : json::array(answer, u"commands"))
        this->run(command.toObject());
    emit shown(phase);
}

// A command comes again until the server knows its answer. It is done once.
void RemoteBooth::run(const QJsonObject &command) {
    const QString id = json::text(command, u"id");
    // An unknown id is run, an id with an empty entry is still running and is passed over, and a
    // finished one has its ack queued again, since the server evidently missed it.
    const auto known = answers_.constFind(id);
    if (known == answers_.cend()) {
        answers_[id] = {};
        async::detach(this, answer(command), [](const Problem &) {});
    } else if (!known->isEmpty()) {
        unheard_[id] = *known;
    }
}

QCoro::Task<> RemoteBooth::answer(QJsonObject command) {
    const QPointer self = this;
    const int run = run_;
    const QString id = json::text(command, u"id");
    QJsonObject ack{{"id", id}, {"ok", true}};
    try {
        auto performing = perform(command);
        ack["message"] = co_await performing;
    } catch (const std::exception &error) {
        ack["ok"] = false;
        ack["message"] = Problem::of(error).text();
    }
    // An answer from a link that has ended is dropped, or it would be sent to the next one.
    if (!self || run != run_) co_return;
    answers_[id] = unheard_[id] = ack;
}

QCoro::Task<QString> RemoteBooth::perform(QJsonObject command) {
    // Expiry is measured by the server's time, so a wrong clock on the booth neither kills a fresh
    // command nor revives an old one.
    if (json::integer(command, u"expiresAt") <= api_.serverTime()) throw Problem("指令已过期，请重试", "expired");
    const RemoteScreen *screen = inFront();
    if (!screen) throw Problem("现场画面已切换", "no_screen");
    const QJsonObject state = screen->state();
    if (state["scope"] != command["scope"] || !json::array(state, u"actions").contains(command["action"]))
        throw Problem("现场拍摄阶段已变化，请刷新后操作", "other_step");
    qInfo().noquote() << "[RemoteBooth] 手机操作:" << command["action"].toString();
    const auto perform = screen->perform; // the page may close with it
    auto performing = perform(command);
    co_return co_await performing;
}

QCoro::Task<QJsonObject> RemoteBooth::ask(QString what, QJsonObject body, bool isSlow) {
    const VendorCall call{.method = "POST",
                          .path = "/api/remote-booth/desktop/" + what,
                          .body = body,
                          .limit = isSlow ? 3s : 5s, // the code stays meanwhile
                          .isSlow = isSlow,
                          .provesItself = true,
                          .failure = "遥控连接失败"};
    auto asking = api_.askAsMachine(call);
    co_return co_await asking;
}

void RemoteBooth::close() {
    // The id is taken out first, because the farewell to the server needs it after the state is
    // cleared. Without a session nothing is sent. group_ isn't reset, so group numbers go on
    // rising from link to link.
    const QString ended = std::exchange(session_, {});
    ++run_;
    link_.clear();
    heard_.setRemainingTime(0);
    results_.drop();
    offer_ = {};
    answers_.clear();
    unheard_.clear();
    emit changed();
    if (ended.isEmpty()) return;
    async::detach(this, discarded(ask("close", {{"id", ended}})), [](const Problem &) {});
}
