/*
 * Gives the booth an identity at the server and keeps it fresh by a heartbeat. Each beat loads the
 * machine's id, the settings and the account, then the keys for the server in use, and only then
 * sends the report. The answer flows back through learn() into the token, the list of the store's
 * machines and the settings. Beats don't overlap, so one of them can change the shared members
 * across its suspensions without another in between. What holds a beat up is kept as a hindrance
 * and announced by a signal.
 */
#include "cloud/core/machine_service.h"

#include "base/json.h"
#include "cloud/core/kept_secret.h"
#include "core/server_address.h"

#include <QRandomGenerator>
#include <QUuid>

using namespace std::chrono_literals;

namespace {

const QString idKey = "cfg.vendorDeviceId";
const QString storeMachinesKey = "cfg.vendorStoreMachines";

QSet<QString> setOf(const QStringList &ids) { return {ids.begin(), ids.end()}; }

// Each server has keys of its own. Those of the maker's have plain names.
QString keyFor(const QString &name, const QString &base) { return isMakerServerBase(base) ? name : name + "@" + base; }
// Secrets of several servers lie side by side in the keyring, so that a change of base neither
// overwrites nor sends those of another.
QString secretKey(const QString &base) { return keyFor("cfg.vendorDeviceSecret", base); }
QString tokenKey(const QString &base) { return keyFor("cfg.vendorMachineToken", base); }

// Eight numbers of 32 bits are 32 bytes, which toHex() writes as 64 lower-case digits: the form
// that isDeviceSecret() asks for.
Secret newSecret() {
    std::array<quint32, 8> random;
    QRandomGenerator::system()->generate(random.begin(), random.end());
    return Secret(QByteArray(reinterpret_cast<const char *>(random.data()), sizeof random).toHex());
}

// A stored secret in another form doesn't count, and loadKeys() replaces it.
bool isDeviceSecret(const Secret &secret) {
    static const QRegularExpression form("\\A[0-9a-f]{64}\\z");
    return form.match(secret.reveal()).hasMatch();
}

} // namespace

MachineService::MachineService(VendorApi &api, AccountService &account, SecureStore &secrets, AppConfig &config,
                               PreferencesStore &preferences, Report report)
    : api_(api), account_(account), secrets_(secrets), config_(config), preferences_(preferences),
      report_(std::move(report)) {
    // Nobody waits for a beat of the timer, so its Problem ends here.
    connect(&everyMinute_, &QTimer::timeout, this,
            [this] { async::detach(this, heartbeat(), [](const Problem &) {}); });
}

QCoro::Task<> MachineService::start() {
    everyMinute_.start(1min);
    return heartbeat();
}

QCoro::Task<> MachineService::heartbeat() {
    return beating_.run([this] { return beat(); });
}

// A beat under way may have seen the old account or a closed keyring, and heartbeat() alone would
// just join it.
QCoro::Task<> MachineService::heartbeatAnew() {
    co_await beating_.settled();
    co_await heartbeat();
}

// An id that couldn't be saved still serves until the program ends; the next start then makes
// another. The signal comes last, when the api has the id already.
QCoro::Task<> MachineService::loadId() {
    co_await preferences_.load();
    keys_.id = preferences_.readText(idKey).value_or(QString());
    if (keys_.id.isEmpty()) {
        keys_.id = QUuid::createUuid().toString(QUuid::WithoutBraces);
        const bool isSaved = co_await preferences_.writeText(idKey, keys_.id);
        qInfo().noquote() << "[VendorApi] 已生成本机机器 ID:" << keys_.id << (isSaved ? "" : "（未能保存）");
    }
    storeMachines_ = setOf(preferences_.readTextList(storeMachinesKey).value_or(QStringList()));
    api_.setMachine(keys_);
    emit named();
}

// False while a keyring that is closed or slow may hold them: new ones would make the booth a stranger to the server.
// Where somebody is signed in, the account speaks for the booth.
QCoro::Task<bool> MachineService::loadKeys() {
    const QString base = api_.base();
    // keys_.base tells whose secret and token are loaded. It is set after both, from the base read
    // at the top, so a change of server during the waits shows at the next beat.
    if (keys_.base == base && !keys_.secret.isEmpty()) co_return true;
    auto reading = readKeptSecret(secrets_, preferences_, secretKey(base));
    const auto secret = co_await reading;
    if (secret && isDeviceSecret(*secret)) {
        keys_.secret = *secret;
        auto readingToken = readKeptSecret(secrets_, preferences_, tokenKey(base));
        const auto token = co_await readingToken;
        keys_.token = token.value_or(Secret());
    } else {
        // No secret and nobody signed in: keys_ stays as it is, and the next beat looks again. A
        // secret of a wrong form does go on to a new one.
        if (!secret && !api_.isSignedIn()) co_return false;
        keys_.secret = newSecret();
        // The old token belongs to another secret or server and must not go out with the new
        // secret.
        keys_.token = {};
        auto writing = secrets_.write(secretKey(base), keys_.secret);
        co_await writing;
    }
    keys_.base = base;
    api_.setMachine(keys_);
    co_return true;
}

QCoro::Task<> MachineService::beat() {
    auto naming = loading_.run([this] { return loadId(); });
    co_await naming;
    co_await config_.load();
    co_await account_.load();
    const bool hasKeys = co_await loadKeys();
    // The last refusal is passed on unchanged, since an open keyring says nothing about it. Only
    // an answer from the server clears it.
    setHindrance(!hasKeys, refusal_);
    if (!hasKeys) co_return;

    const Settings &settings = config_.settings();
    // After a sign-in it goes to the new store, before the booth knows that it belongs there.
    QJsonObject report = report_(account_.isSignedIn() ? account_.storeId() : api_.storeId());
    // These are set after report_ has run, so they win over members of the same name. The store is
    // the one in the settings, which may differ from the one reported on.
    report["storeName"] = settings.vendorStoreName;
    report["storeId"] = settings.vendorStoreId;
    report["platform"] = "macos"; // as the server knows booths
    report["appVersion"] = "";
    // The base may change while the answer is on its way; learn() drops what a former server says.
    const QString asked = api_.base();
    auto introducing = api_.introduceMachine({.method = "POST", .path = "/api/machines/heartbeat", .body = report});
    try {
        const QJsonObject answer = co_await introducing;
        setHindrance(false, {});
        auto learning = learn(answer, asked);
        co_await learning;
    } catch (const Problem &problem) {
        const int status = VendorApi::refusalStatus(problem);
        // Other statuses, such as 500, say nothing about the machine, so they leave the hindrance
        // alone. The keys stay in each case.
        if (status == 401 || status == 403) setHindrance(false, problem.text());
        if (status)
            qWarning().noquote() << QStringLiteral("[VendorApi] 设备同步未完成 HTTP %1；保留现有本地身份").arg(status)
                                 << problem.text();
        else if (problem.code() != VendorGate::away) // which has told it
            qWarning().noquote() << "[VendorApi] 心跳失败:" << problem.logged();
    }
}

// Both values are in place before the signal, and a beat that changes neither stays silent.
void MachineService::setHindrance(bool waitsForKeyring, const QString &refusal) {
    if (waitsForKeyring_ == waitsForKeyring && refusal_ == refusal) return;
    waitsForKeyring_ = waitsForKeyring;
    refusal_ = refusal;
    emit hindranceChanged();
}

// What the answer doesn't name stays as it is.
QCoro::Task<> MachineService::learn(QJsonObject answer, QString asked) {
    if (api_.base() != asked) co_return;
    const bool wasReady = api_.isCloudReady();
    const QString storeBefore = config_.settings().vendorStoreId;
    const Secret token(json::text(answer, u"machineToken"));
    if (!token.isEmpty() && token != keys_.token) {
        // The api gets the token before the keyring does, so calls can use it even if it can't be
        // kept.
        keys_.token = token;
        api_.setMachine(keys_);
        auto keeping = secrets_.write(tokenKey(asked), token);
        const bool isKept = co_await keeping;
        if (!isKept) qWarning("[VendorApi] 没有密钥环，设备凭证只保留到程序退出");
    }
    const QStringList machines = json::texts(answer, u"machines");
    // Compared as sets: the same machines in another order cause no write. An empty list counts
    // like a missing one.
    if (!machines.isEmpty() && setOf(machines) != storeMachines_) {
        storeMachines_ = setOf(machines);
        auto keeping = preferences_.writeTextList(storeMachinesKey, machines); // the party may have no line
        co_await keeping;
    }
    // The order matters: "bound": false clears the store, but a "storeId" in the same answer sets
    // it again. A name is taken only together with an id.
    const auto take = [answer](Settings &settings) {
        if (answer.contains(u"publicBaseUrl")) settings.vendorPublicBase = json::text(answer, u"publicBaseUrl");
        if (!json::flag(answer, u"bound", true)) settings.vendorStoreId.clear(); // the store has let it go
        const QString store = json::text(answer, u"storeId"), name = json::text(answer, u"storeName");
        if (store.isEmpty()) return;
        settings.vendorStoreId = store;
        if (!name.isEmpty()) settings.vendorStoreName = name;
    };
    auto changing = config_.change(take);
    const bool isSaved = co_await changing;
    if (!isSaved) qWarning("[VendorApi] 门店信息未能保存");
    // Ready before and still store A: no signal. Ready for A and now for B, or ready for the first
    // time: cloudReady().
    const bool isNew = !wasReady || config_.settings().vendorStoreId != storeBefore;
    if (isNew && api_.isCloudReady()) emit cloudReady();
}
