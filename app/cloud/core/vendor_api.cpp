/*
 * Turns calls into HTTP requests to one server, and most answers into a JSON object or a Problem.
 * The server's address is worked out anew for each request, and a session or machine token is used
 * only while that address is the one it was kept with. Calls through askAsMachine() pass the gate,
 * which holds them back while the server is away; the others go straight to the HTTP client.
 * Replies to the store that arrive after the account or address has changed are dropped.
 */
#include "cloud/core/vendor_api.h"

#include "base/json.h"
#include "base/worker.h"
#include "core/server_address.h"

using namespace std::chrono_literals;

namespace {

// sessionToken() and machineToken() return references, so the token they fall back to has to
// outlive the call.
const Secret noToken;

// Paths are appended with their own leading slash, and tokens are matched to servers by comparing
// these strings, so one server must not have two spellings.
QString withoutSlash(QString address) {
    while (address.endsWith('/'))
        address.chop(1);
    return address;
}

QString baseFromEnvironment() {
    const QString base = qEnvironmentVariable("BOOTH_SERVER");
    if (base.isEmpty() || isValidApiBase(base)) return withoutSlash(base);
    qWarning().noquote() << "[VendorApi] BOOTH_SERVER 地址无效，已忽略:" << base;
    return {};
}

QString originOf(const QUrl &address) { return address.adjusted(QUrl::RemovePath | QUrl::RemoveQuery).toString(); }

Problem refusal(int status, const QString &text) {
    return Problem(text, VendorApi::refusalCode(status), "HTTP " + QString::number(status));
}

// A hotel's login page also says 200.
QJsonObject objectOf(const HttpAnswer &answer, const QString &service, const QString &failure = {}) {
    // The body is read before the status counts. An error page in HTML therefore becomes no_json
    // even with status 502, and refusalStatus() gives 0 for it.
    const auto object = json::parseObject(answer.body);
    if (!object) throw Problem(service + "返回格式异常", "no_json", "HTTP " + QString::number(answer.status));
    if (answer.isGood()) return *object;
    QString general = failure.isEmpty() ? QStringLiteral("请求失败 ({status})") : failure;
    general.replace("{status}", QString::number(answer.status));
    // The server's own words come first, then the call's failure text, then the general one; in
    // the last two, {status} has become a number such as 503.
    throw refusal(answer.status, json::text(*object, u"error", general));
}

// What the operator reads who signs in.
Problem accountProblem(const Problem &problem) {
    // Only the text changes. The code stays, so callers can still decide by it.
    if (problem.code() == HttpClient::timedOut)
        return Problem("会员服务器响应超时，请稍后重试", problem.code(), problem.logged());
    if (problem.code() == HttpClient::unreachable || problem.code() == HttpClient::untrusted)
        return Problem("无法连接会员服务器，请检查网络及后台地址后重试", problem.code(), problem.logged());
    return problem;
}

} // namespace

VendorApi::VendorApi(HttpClient &http, const AppConfig &config)
    : http_(http), config_(config), baseOfThisRun_(baseFromEnvironment()) {}

QString VendorApi::base() const {
    if (!baseOfThisRun_.isEmpty()) return baseOfThisRun_;
    const QString &chosen = config_.settings().vendorApiBase;
    return withoutSlash(chosen.isEmpty() ? makerServerBase : chosen);
}

QUrl VendorApi::resolved(const QString &path) const {
    const QUrl server(base());
    // A full address or one like //elsewhere/a.png replaces the host here, while /a.png stays with
    // the server. The check matters because readAsMachine() sends tokens to the result.
    const QUrl address = server.resolved(QUrl(path));
    if (originOf(address) != originOf(server)) throw Problem("服务器返回了不属于它的地址", "other_server", path);
    return address;
}

QCoro::Task<QJsonObject> VendorApi::askAsStore(VendorCall call) {
    // Kept for comparison after the wait. A late 401 for an earlier session must not sign out the
    // people who are there now, so the problem is stored and the session compared first.
    const AccountSession session = session_;
    const Secret token = sessionToken();
    std::optional<Problem> problem;
    QJsonObject answer;
    auto asking = askWith(token, call);
    try {
        answer = co_await asking;
    } catch (const Problem &caught) {
        problem = caught;
    }
    if (session.base != session_.base || session.token != session_.token)
        throw Problem("账户或后台地址已改变，请重新操作", "account_changed");
    if (!problem) co_return answer;
    // Without a token nobody was signed in, as with a wrong password, so there is no session to
    // end.
    if (refusalStatus(*problem) == 401 && !token.isEmpty()) emit sessionRefused();
    throw *problem;
}

QCoro::Task<QJsonObject> VendorApi::askWith(Secret token, VendorCall call) {
    const QString asked = base();
    Headers headers{{"X-Release-Channel", "beta"}, {"Cache-Control", "no-cache"}};
    if (!token.isEmpty()) headers << std::pair("Authorization", "Bearer " + token.reveal().toUtf8());
    // Replaces whatever limit the call came with.
    call.limit = 12s;
    const HttpRequest request = requestFor(call, headers);
    std::optional<Problem> problem;
    HttpAnswer answer;
    auto sending = http_.send(request);
    try {
        answer = co_await sending;
    } catch (const Problem &caught) {
        problem = caught;
    }
    if (base() != asked) throw Problem("账户或后台地址已改变，请重新操作", "account_changed");
    if (problem) throw accountProblem(*problem);
    // Even a refusal shows that the server can be reached, so this comes before objectOf(), which
    // may throw. Machine calls then needn't wait out the gate's pause.
    gate.retryNow(asked);
    co_return objectOf(answer, "会员服务器");
}

QCoro::Task<QJsonObject> VendorApi::introduceMachine(VendorCall call) {
    call.body["deviceSecret"] = machine_.secret.reveal();
    return askAsMachine(std::move(call));
}

VendorApi::Headers VendorApi::machineHeaders() const {
    Headers headers;
    const Secret session = sessionToken(), token = machineToken();
    if (!session.isEmpty()) headers << std::pair("Authorization", "Bearer " + session.reveal().toUtf8());
    if (!token.isEmpty()) headers << std::pair("X-Machine-Token", token.reveal().toUtf8());
    return headers;
}

// Who asks stands in the headers and, as the server has it, also beside the fields.
void VendorApi::addMachine(QJsonObject &body) const {
    const Secret token = machineToken();
    body["machineId"] = machine_.id;
    if (!token.isEmpty()) body["machineToken"] = token.reveal();
}

QCoro::Task<QJsonObject> VendorApi::askAsMachine(VendorCall call) {
    if (call.method == "GET")
        call.query.addQueryItem("machineId", machine_.id);
    else
        addMachine(call.body);
    Headers headers = machineHeaders();
    if (call.provesItself) headers << std::pair("X-Device-Secret", machine_.secret.reveal().toUtf8());
    const bool isLarge = call.isSlow && call.method != "GET"; // it may be, so a worker writes it
    // The body is taken out, so requestFor() writes only an empty object on this thread; the
    // worker's text then replaces it. The machine's fields are already in it.
    const QJsonObject body = isLarge ? std::exchange(call.body, {}) : QJsonObject();
    HttpRequest request = requestFor(call, headers);
    if (isLarge) {
        auto writing = async::inWorker([body] { return json::compact(body); });
        request.body = co_await writing;
    }
    // A slow call has its own record at the gate, under the base followed by its path. If it times
    // out, only that path is paused and not the whole server.
    const QString part = call.isSlow ? call.path : QString();
    auto passing = gate.pass(
        base(), [this, request] { return http_.send(request); }, part);
    const HttpAnswer answer = co_await passing;
    learnTime(answer);
    // Small answers are read here; from 100,000 bytes on a worker does it, so that this thread
    // isn't held up.
    if (answer.body.size() < 100'000) co_return objectOf(answer, "服务器", call.failure);
    const auto read = [answer, failure = call.failure] { return objectOf(answer, "服务器", failure); };
    auto reading = async::inWorker(read);
    co_return co_await reading;
}

// With GET and without a picture it asks how far such work is.
QCoro::Task<HttpAnswer> VendorApi::orderAsMachine(VendorCall call, QByteArray picture) {
    const bool isQuestion = call.method == "GET";
    if (!isQuestion) addMachine(call.body);
    call.once = !isQuestion;
    HttpRequest request = requestFor(call, machineHeaders());
    request.headers << std::pair("Accept", "application/octet-stream, application/json;q=0.9");
    // 100,663,296 bytes. Base64 takes 4 characters for 3 bytes, so that holds a picture of nearly
    // 72 MiB.
    request.mostBytes = 96 << 20; // of a picture in Base64
    // The picture joins the fields only in the worker, whose text replaces the body that
    // requestFor() wrote without it.
    const auto write = [body = call.body, picture] {
        QJsonObject whole = body;
        whole["imageBase64"] = QString::fromLatin1(picture.toBase64());
        return json::compact(whole);
    };
    if (!isQuestion) {
        auto writing = async::inWorker(write);
        request.body = co_await writing;
    }
    auto sending = http_.send(request);
    co_return co_await sending;
}

QCoro::Task<QByteArray> VendorApi::readAsMachine(QString path) {
    QUrl address = resolved(path);
    // Starts from the query the path already has, so ?size=2 becomes ?size=2&machineId=… and loses
    // nothing.
    QUrlQuery query(address);
    query.addQueryItem("machineId", machine_.id);
    address.setQuery(query);
    const HttpRequest request{.address = address, .headers = machineHeaders(), .limit = 30s};
    auto sending = http_.send(request);
    const HttpAnswer answer = co_await sending;
    if (answer.status != 200) throw refusal(answer.status, QStringLiteral("请求失败 (%1)").arg(answer.status));
    co_return answer.body;
}

QCoro::Task<> VendorApi::listen(QString path, std::function<void(QByteArray)> heard, std::stop_token stop) {
    const HttpRequest request{.address = resolved(path),
                              .headers = {{"Accept", "text/event-stream"}, {"Cache-Control", "no-cache"}},
                              .limit = {},
                              .silence = 45s,
                              .mostBytes = 8192,
                              .stop = stop};
    auto listening = http_.listen(request, heard);
    co_await listening;
}

QCoro::Task<> VendorApi::download(QString path, QString file, qint64 bytes, std::function<void(qint64)> progress,
                                  std::stop_token stop) {
    // Without compression the bytes on the line are those of the file, so they can be held against
    // the expected size.
    const HttpRequest request{.address = resolved(path),
                              .headers = {{"Accept-Encoding", "identity"}},
                              .limit = {},
                              .silence = 30s,
                              .mostBytes = bytes,
                              .stop = stop};
    auto receiving = http_.download(request, file, progress);
    const HttpAnswer answer = co_await receiving;
    if (answer.status != 200) throw refusal(answer.status, QStringLiteral("请求失败 (%1)").arg(answer.status));
}

HttpRequest VendorApi::requestFor(const VendorCall &call, const Headers &headers) const {
    QUrl address(base() + call.path);
    if (!call.query.isEmpty()) address.setQuery(call.query);
    HttpRequest request{call.method, address, headers};
    request.headers << std::pair("Content-Type", "application/json");
    if (call.method != "GET") request.body = json::compact(call.body);
    request.limit = call.limit;
    request.once = request.alone = call.once;           // a connection that was kept may have ended unnoticed
    if (call.limit.count() == 0) request.silence = 25s; // it may take as long as it moves
    return request;
}

void VendorApi::learnTime(const HttpAnswer &answer) {
    // The C locale reads the English names of days and months whatever language the booth uses.
    QDateTime time = QLocale::c().toDateTime(answer.header("date"), "ddd, dd MMM yyyy hh:mm:ss 'GMT'");
    // GMT was matched only as plain text, so the time counts as local until this line. It changes
    // the zone and leaves the digits alone.
    time.setTimeSpec(Qt::UTC);
    // The header has whole seconds, so half a second is added as the mean of what was cut off. If
    // it says 12:00:00 when the booth's clock shows 11:59:50.500, behind_ becomes 10,000. An
    // unreadable date leaves the old value.
    if (time.isValid()) behind_ = time.toMSecsSinceEpoch() + 500 - QDateTime::currentMSecsSinceEpoch();
}

QString VendorApi::refusalCode(int status) { return "refused_" + QString::number(status); }

int VendorApi::refusalStatus(const Problem &problem) {
    // The prefix has 8 characters, so refused_401 gives 401.
    return problem.code().startsWith("refused_") ? problem.code().mid(8).toInt() : 0;
}

const Secret &VendorApi::sessionToken() const { return session_.base == base() ? session_.token : noToken; }
const Secret &VendorApi::machineToken() const { return machine_.base == base() ? machine_.token : noToken; }

bool VendorApi::hasCloud() const {
    const Settings &settings = config_.settings();
    return settings.vendorCloudEnabled && !settings.vendorStoreId.isEmpty();
}

bool VendorApi::isCloudReady() const { return hasCloud() && !machineToken().isEmpty(); }

int VendorApi::connection() {
    const std::tuple now(base(), config_.settings().vendorStoreId, machine_.id, machineToken());
    // Nobody reports a change; it is noticed when somebody asks. Callers take the number before
    // they wait and give it to checkConnection() afterwards.
    if (std::exchange(connected_, now) != now) ++connection_;
    return connection_;
}

void VendorApi::checkConnection(int expected) {
    if (connection() != expected) throw Problem("云端连接已切换", connectionChanged);
}
