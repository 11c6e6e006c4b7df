/*
 * Keeps the store's session the same in this object, in the API client and in the keyring.
 * Restoring, signing in, signing out and refreshing all change it through take(); whatever didn't
 * come from the keyring is then saved by keepSession(). Coroutines remember generation_ before
 * they wait, and drop their result if a sign-in or sign-out has come in between. When the keyring
 * can't be changed, the settings hold false under the session's key, which marks the keyring's
 * content as outdated.
 */
#include "cloud/core/account_service.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "cloud/core/kept_secret.h"
#include "core/server_address.h"

#include <QFile>

namespace {

const QString sessionKey = "account.session.v1", setUpKey = "account.first_login_completed.v1";

QString idOf(const QJsonObject &store) { return json::text(store, u"storeId"); }

} // namespace

AccountService::AccountService(VendorApi &api, SecureStore &secrets, PreferencesStore &preferences, QString mark)
    : api_(api), secrets_(secrets), preferences_(preferences), mark_(std::move(mark)) {
    // A QCoro task runs at once up to its first wait, so take() has already cleared the session
    // when signedOutByServer() is emitted.
    connect(&api, &VendorApi::sessionRefused, this, [this] {
        async::detach(this, signOut(), [](const Problem &) {});
        emit signedOutByServer();
    });
}

QCoro::Task<> AccountService::load() {
    return loading_.run([this] { return restore(); });
}

// The mark opens the booth at once; the keyring may take its time or be closed.
QCoro::Task<> AccountService::restore() {
    // Must come first: the set-up flag and the mark of an outdated keyring are both read from the
    // settings.
    co_await preferences_.load();
    if (preferences_.readAny(setUpKey) == Preference(true) || QFile::exists(mark_)) {
        setUp();
        // Not waited for, so load() may end while the store is still unknown; changed() follows
        // once a session has been taken.
        async::detach(this, readSession(), [](const Problem &problem) {
            qWarning().noquote() << "[Account] initialization failed:" << problem.logged();
        });
        co_return;
    }
    co_await readSession();
    if (storeId().isEmpty()) co_return; // signed in, but the settings were lost
    setUp();
    co_await preferences_.writeBool(setUpKey, true);
}

void AccountService::setUp() {
    isSetUp_ = true;
    const auto leaveMark = [mark = mark_] {
        if (!QFile::exists(mark)) replaceFile(mark, {});
    };
    async::detach(this, async::inWorker(leaveMark), [](const Problem &) {}); // the settings know it, too
}

QCoro::Task<> AccountService::readSession() {
    // The outdated session isn't read. Instead the saving is tried again: right after a start the
    // token is empty, so this removes the old entry; later it writes the present session.
    if (isKeyringBehind()) co_return co_await keepSession();
    const int generation = generation_;
    auto reading = readKeptSecret(secrets_, preferences_, sessionKey);
    const auto stored = co_await reading;
    // Counts as read even if the text is no valid session or a sign-in has overtaken it, so
    // refresh() doesn't ask the keyring again for that.
    hasRead_ = stored.has_value();
    const auto session = stored ? json::parseObject(stored->reveal().toUtf8()) : std::nullopt;
    if (!session || generation != generation_) co_return;
    take(json::text(*session, u"base"), Secret(json::text(*session, u"token")), json::object(*session, u"store"));
    co_await followServer();
}

// A session that was made under an older address of the maker's server goes on under the present one.
QCoro::Task<> AccountService::followServer() {
    const QString base = api_.base();
    const Secret token = token_;
    // Only a move between two of the maker's own addresses is followed. A session from any other
    // server keeps its base.
    if (base == base_ || token.isEmpty() || !isMakerServerBase(base_) || !isMakerServerBase(base)) co_return;
    // The token is tried before take(), so a failure leaves the session as it is.
    auto asking = api_.askWith(token, {.path = "/api/store/me"});
    QJsonObject store;
    try {
        const QJsonObject answer = co_await asking;
        store = json::object(answer, u"store");
    } catch (const Problem &) {
        co_return; // it stays where it is, and is not sent to the present server
    }
    // During the wait somebody may have signed in or out, or changed the server. The answer must
    // also be about the same store, or this session would pass to another one.
    if (token != token_ || api_.base() != base || idOf(store) != idOf(store_)) co_return;
    take(base, token, store);
    co_await keepSession();
}

QCoro::Task<> AccountService::signIn(QString phone, Secret password) {
    return enter({.method = "POST",
                  .path = "/api/store/login",
                  .body = {{"phone", phone.trimmed()}, {"password", password.reveal()}}});
}

QCoro::Task<> AccountService::signUp(QString phone, Secret password, QString storeName, QString code) {
    return enter({.method = "POST",
                  .path = "/api/store/register",
                  .body = {{"phone", phone.trimmed()},
                           {"password", password.reveal()},
                           {"storeName", storeName.trimmed()},
                           {"smsCode", code.trimmed()}},
                  .once = true});
}

// Shared by signing in and signing up. Nothing is taken over until the answer has a token and a
// store id, so a failed request leaves the earlier session in place.
QCoro::Task<> AccountService::enter(VendorCall call) {
    co_await load();
    const QString base = api_.base();
    // A keyring read that load() has left running sees the new number and drops its result, so it
    // can't overwrite this sign-in.
    const int generation = ++generation_;
    // Repeated after the waits. If a first sign-in has number 1 and a second one raises it to 2,
    // the first finds 1 != 2 when its answer comes, and throws instead of replacing the newer
    // session.
    const auto check = [this, base, generation] {
        if (generation != generation_ || api_.base() != base) throw Problem("登录已取消，请重新操作");
    };
    auto asking = api_.askWith({}, call);
    const QJsonObject answer = co_await asking;
    const Secret token(json::text(answer, u"token"));
    const QJsonObject store = json::object(answer, u"store");
    if (token.isEmpty() || idOf(store).isEmpty()) throw Problem("登录响应无效");
    check();

    // The result isn't needed: with a closed keyring the session still holds in memory, and
    // keepSessionNow() notes that it wasn't kept.
    co_await secrets_.unlock(); // the operator is here and knows the keyring's password
    check();
    take(base, token, store);
    co_await keepSession();
    check();
    const bool isMarked = co_await preferences_.writeBool(setUpKey, true);
    if (!isMarked) throw Problem("首次登录状态保存失败，请重试");
    setUp();
    emit changed();
}

QCoro::Task<int> AccountService::requestCode(QString phone) {
    auto asking = api_.askWith(
        {}, {.method = "POST", .path = "/api/store/registration/sms", .body = {{"phone", phone.trimmed()}}});
    const QJsonObject answer = co_await asking;
    co_return int(json::integer(answer, u"retryAfterSeconds", 60));
}

QCoro::Task<> AccountService::signOut() {
    // Raised before anything waits, so that requests still under way can't bring the old session
    // back.
    ++generation_;
    take({}, {}, {});
    co_await keepSession();
}

QCoro::Task<> AccountService::refresh() {
    co_await load();
    if (isKeyringBehind() || (!hasRead_ && token_.isEmpty())) co_await readSession(); // the keyring may be open by now
    if (!isSignedIn()) co_return;
    const int generation = generation_;
    auto asking = api_.askAsStore({.path = "/api/store/me"});
    const QJsonObject answer = co_await asking;
    const QJsonObject store = json::object(answer, u"store");
    // An unchanged store ends here, too, which spares a write to the keyring and a changed().
    if (generation != generation_ || idOf(store) != idOf(store_) || store == store_) co_return;
    take(base_, token_, store);
    co_await keepSession();
}

QCoro::Task<> AccountService::unlockKeyring() {
    const bool isOpen = co_await secrets_.unlock();
    if (!isOpen) co_return;
    // An outdated keyring gets the present state, even if that is signed out. Only an up-to-date
    // one may be read, and only when there is no session that it would replace.
    if (isKeyringBehind())
        co_await keepSession();
    else if (token_.isEmpty())
        co_await readSession();
}

// One after the other, and each keeps what holds by then: so the last word lasts.
QCoro::Task<> AccountService::keepSession() {
    return saves_.run([this] { return keepSessionNow(); });
}

// A closed keyring goes on holding an older session. Until it has taken this one, or its end, the settings say so.
QCoro::Task<> AccountService::keepSessionNow() {
    const QJsonObject session{{"base", base_}, {"token", token_.reveal()}, {"store", store_}};
    auto keeping = token_.isEmpty() ? secrets_.remove(sessionKey)
                                    : secrets_.write(sessionKey, Secret(QString::fromUtf8(json::compact(session))));
    const bool isKept = co_await keeping; // without a keyring it holds until the program ends
    if (isKept && preferences_.contains(sessionKey)) co_await preferences_.removeKey(sessionKey);
    // If the keyring is closed at sign-out, the old session stays in it and false is written here.
    // The next start finds that, skips reading and tries the removal again, so nobody is signed in
    // by the leftover. Once the keyring has been changed, the line above removes the mark.
    if (!isKept && !isKeyringBehind()) co_await preferences_.writeBool(sessionKey, false);
}

bool AccountService::isKeyringBehind() const { return preferences_.readAny(sessionKey) == Preference(false); }

// The one place where these three fields change, always together with the API client's session.
// Empty values mean signed out. It saves nothing; that is up to the caller.
void AccountService::take(const QString &base, const Secret &token, const QJsonObject &store) {
    base_ = base;
    token_ = token;
    store_ = store;
    api_.setSession({base, token});
    emit changed();
}
