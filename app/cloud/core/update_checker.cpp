/*
 * Finds out whether the server has a newer release, by asking at intervals and by listening for
 * news between them. Timers and callers lead to check(), which sets the newest release and the
 * state and emits changed(). News on the stream starts a check of its own, and a stream that ends
 * is opened again after a growing pause. What was found, the delay and the stream each remember
 * the server they belong to, as its address can change at run time. Listening needs start() first.
 */
#include "cloud/core/update_checker.h"

#include "base/json.h"

using namespace std::chrono_literals;

static const QString delayKey = "app.update.snooze.v1";

UpdateChecker::UpdateChecker(VendorApi &api, PreferencesStore &preferences, PresentBuild present)
    : api_(api), preferences_(preferences), present_(std::move(present)) {
    for (QTimer *once : {&soon_, &delayEnds_, &reconnect_})
        once->setSingleShot(true);
    connect(&soon_, &QTimer::timeout, this, &UpdateChecker::look);
    connect(&often_, &QTimer::timeout, this, &UpdateChecker::look);
    // Nothing is computed here: isPutOff() compares the time at each call, so listeners only have
    // to be told to ask again.
    connect(&delayEnds_, &QTimer::timeout, this, &UpdateChecker::changed);
    connect(&reconnect_, &QTimer::timeout, this, &UpdateChecker::keepListening);
}

void UpdateChecker::start() {
    // A second call leaves the running timers alone. often_ also tells keepListening() that the
    // checker was started.
    if (often_.isActive()) return;
    soon_.start(3s);
    often_.start(5min);
}

void UpdateChecker::checkIfDue() {
    // Skips only if this server was asked and the last call that went through is less than 30
    // seconds old. A changed address is asked at once.
    if (askedBase_ == api_.base() && sinceDue_.isValid() && !sinceDue_.hasExpired(30'000)) return;
    sinceDue_.start();
    look();
}

void UpdateChecker::look() {
    async::detach(this, check(), [](const Problem &) {});
    keepListening();
}

QCoro::Task<> UpdateChecker::check() {
    return checking_.run([this] { return checkNow(); });
}

// What was found at this server before stays known while it is away.
QCoro::Task<> UpdateChecker::checkNow() {
    co_await loadDelay();
    // Held for the whole check, since the address may change while the answer is awaited.
    const QString base = api_.base();
    if (askedBase_ != base) newest_.reset();
    set(Checking);
    auto asking = api_.askWith({}, {.path = "/api/app/releases"});
    State found = Failed;
    try {
        const QJsonObject answer = co_await asking;
        // A refused list throws before the assignment, so the release known before stays.
        newest_ = newestRelease(answer, QUrl(base));
        found = isNewer(*newest_, present_) ? Available : Current;
    } catch (const Problem &) {
        if (api_.base() != base) newest_.reset();
    }
    // Set after a failure too. newer() and checkIfDue() compare it with the current address, so an
    // answer from a server that was left meanwhile is not offered.
    askedBase_ = base;
    set(found);
}

void UpdateChecker::set(State state) {
    state_ = state;
    emit changed();
}

std::optional<Release> UpdateChecker::newer() const {
    return newest_ && askedBase_ == api_.base() && isNewer(*newest_, present_) ? newest_ : std::nullopt;
}

QCoro::Task<> UpdateChecker::loadDelay() {
    // Marked before the first wait, so the stored delay is read once and a later check cannot
    // overwrite what putOff() has set.
    if (std::exchange(hasDelay_, true)) co_return;
    co_await preferences_.load();
    const auto stored = preferences_.readAny(delayKey);
    // A missing value, one of another type and broken JSON all read as an empty delay instead of
    // failing the check.
    const QString *text = stored ? std::get_if<QString>(&*stored) : nullptr;
    const QJsonObject delay = json::parseObject(text ? text->toUtf8() : QByteArray()).value_or(QJsonObject());
    delay_ = {json::text(delay, u"identity"), json::text(delay, u"base"),
              QDateTime::fromString(json::text(delay, u"until"), Qt::ISODate)};
    wakeAfterDelay();
}

void UpdateChecker::wakeAfterDelay() {
    const auto left = std::chrono::milliseconds(QDateTime::currentDateTime().msecsTo(delay_.until));
    // Runs for what is left, not for a whole day: put off at 10:00 and restarted at 22:00, it ends
    // after 12 hours. A delay that is over starts no timer.
    if (delay_.until.isValid() && left > 0ms) delayEnds_.start(left);
}

bool UpdateChecker::isPutOff() const {
    return newest_ && delay_.identity == newest_->identity() && delay_.base == api_.base() &&
           QDateTime::currentDateTime() < delay_.until;
}

QCoro::Task<> UpdateChecker::putOff() {
    const auto release = newer();
    if (!release) co_return;
    delay_ = {release->identity(), api_.base(), QDateTime::currentDateTime().addDays(1)};
    wakeAfterDelay();
    // Told before the store is written, so listeners need not wait for the disk. A failed write
    // reaches the caller, and the delay then holds only until the booth ends.
    emit changed();
    const QJsonObject delay{
        {"identity", delay_.identity}, {"base", delay_.base}, {"until", delay_.until.toString(Qt::ISODate)}};
    const QString text = QString::fromUtf8(json::compact(delay));
    co_await preferences_.writeText(delayKey, text);
}

void UpdateChecker::keepListening() {
    if (!often_.isActive()) return;
    if (const QString base = api_.base(); streamBase_ != base) {
        stream_.request_stop();
        // A stop source cannot be taken back once it has stopped, so the new server gets a fresh
        // one. isListening_ is cleared here because the stopped listen() returns without touching
        // it.
        stream_ = {};
        streamBase_ = base;
        revision_.clear();
        pause_ = 5s;
        isListening_ = false;
        reconnect_.stop();
    }
    // One stream at a time, and a running pause is not cut short by the regular checks.
    if (isListening_ || reconnect_.isActive()) return;
    isListening_ = true;
    async::detach(this, listen(), [](const Problem &) {});
}

// Until the server ends it, falls silent, or another one has taken its place.
QCoro::Task<> UpdateChecker::listen() {
    // Taken before the first wait, because stream_ may belong to another server by the time this
    // goes on. Lines that still come from the old one are dropped by it.
    const std::stop_token stop = stream_.get_token();
    const auto heard = [this, stop](const QByteArray &line) {
        if (!stop.stop_requested()) hear(line);
    };
    auto listening = api_.listen("/api/app/releases/events", heard, stop);
    try {
        co_await listening;
    } catch (const Problem &) {
    }
    // After a stop, the flag, the pause and the timer belong to the stream that followed; changing
    // them here would open a second one beside it.
    if (stop.stop_requested()) co_return;
    isListening_ = false;
    reconnect_.start(pause_);
    // Pauses run 5, 10, 20, 40 and then 60 seconds, until hear() gets a valid revision and sets
    // them back to 5.
    pause_ = std::min(2 * pause_, 60s);
}

void UpdateChecker::hear(const QByteArray &line) {
    if (!line.startsWith("data:")) return;
    const auto event = json::parseObject(line.mid(5).trimmed());
    const QString revision = event ? json::text(*event, u"revision") : QString();
    static const QRegularExpression form("\\A[a-f0-9]{64}\\z");
    if (!form.match(revision).hasMatch()) return;
    pause_ = 5s;
    // A revision that is told again, for example after a reconnect, starts no second check.
    if (revision_ == revision) return;
    revision_ = revision;
    async::detach(this, followNews(revision), [](const Problem &) {});
}

// A check that began before the news may have missed it.
QCoro::Task<> UpdateChecker::followNews(QString revision) {
    co_await checking_.settled();
    co_await check();
    // Only if no later revision has come meanwhile; that one has its own check, and clearing it
    // would let a repeat start another.
    if (state_ == Failed && revision_ == revision) revision_.clear(); // the next word of it starts another
}
