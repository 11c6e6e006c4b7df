/*
 * Moves objects between the booth and the cloud storage. A transfer first sends a wish through
 * sign() to the maker's server, then goes straight to the storage at the address it got; listings
 * come from the server alone, page by page. The storage's refusals and unusable answers become
 * Problems in one form, while an expired address has a code of its own, so that a caller can have
 * a new one signed. Nothing is remembered between calls.
 */
#include "cloud/core/object_storage.h"

#include "base/json.h"
#include "core/factory_cloud.h"

#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

constexpr auto longestSilence = 90s; // the system sends on for a while after it has taken the last bytes
// This is 5 × 1024³ bytes. prepare() turns files away from this size on, before the server is
// asked.
constexpr qint64 tooLarge = 5'368'709'120;
// At 1000 keys a page this leaves room for ten million, yet ends a listing whose cursors never
// stop.
constexpr int mostPages = 10'000;

// Later readers find the status in the text.
Problem storageProblem(int status, const QString &text) {
    // Status 0 stands for an answer without a telling status: the text then starts with
    // "OssException(null): " and the code is "storage". With 404 the text has the number, and the
    // code comes from refusalCode().
    const QString shown = status ? QString::number(status) : QStringLiteral("null");
    return Problem("OssException(" + shown + "): " + text,
                   status ? VendorApi::refusalCode(status) : QStringLiteral("storage"));
}

QString chosenBase(const QString &base) {
    if (!base.isEmpty()) return base;
    return qEnvironmentVariable("BOOTH_STORAGE", QStringLiteral("https://%1.%2").arg(storageBucket, storageEndpoint));
}

// Whoever takes an object tells its digest. A hotel's login page just says 200. And 403 is no refusal: the maker's
// server has allowed it, but its address has expired on the way.
void expectTaken(const HttpAnswer &answer, const QString &key) {
    if (answer.status == 200 && !answer.header("ETag").isEmpty()) return;
    if (answer.status == 403) throw Problem("预签名地址已过期: " + key, ObjectStorage::expired);
    // A 200 without a digest is passed on as 0, or readers of the text would find the status of a
    // success. first() must not ask for more bytes than there are, hence the min.
    throw storageProblem(answer.status == 200 ? 0 : answer.status,
                         "预签名 PUT " + key + " 失败: " +
                             QString::fromUtf8(answer.body.first(std::min<qsizetype>(answer.body.size(), 300))));
}

} // namespace

ObjectStorage::ObjectStorage(VendorApi &api, HttpClient &http, QString base)
    : api_(api), http_(http), base_(chosenBase(base)) {}

// Slashes stay, as they part the folders of a key: "a b/c" becomes "a%20b/c".
QString ObjectStorage::addressOf(const QString &key) const {
    return base_ + "/" + QString::fromLatin1(QUrl::toPercentEncoding(key, "/"));
}

// A wish whose "method" isn't GET is treated as an upload. That decides which member of the answer
// holds the address.
QCoro::Task<QUrl> ObjectStorage::sign(QJsonObject wish) {
    const bool isReading = json::text(wish, u"method") == "GET"; // wish["method"] would put an empty one into it
    const QString what = (isReading ? "presign GET " : "presign ") + json::text(wish, u"key");
    QJsonObject answer;
    std::optional<Problem> refused;
    auto asking = api_.askAsMachine(
        {.method = "POST", .path = "/api/oss/presign", .body = {{"keys", QJsonArray{wish}}}, .limit = 15s});
    try {
        answer = co_await asking;
    } catch (const Problem &problem) {
        const int status = VendorApi::refusalStatus(problem);
        // Without a status the server has refused nothing, so the Problem goes on with its own
        // text and code. Only refusals are put into the storage's form.
        if (!status) throw;
        refused = storageProblem(status, what + refusedError + problem.text());
    }
    if (refused) throw *refused;
    const QJsonArray items = json::array(answer, u"items");
    if (!json::flag(answer, u"ok") || items.isEmpty())
        throw storageProblem(0, "presign 响应异常: " + QString::fromUtf8(json::compact(answer)));
    const QStringView member = isReading ? u"downloadUrl" : u"uploadUrl";
    // One wish was sent, so the first item is the one that answers it.
    const QString address = json::text(items[0].toObject(), member);
    if (address.isEmpty()) throw storageProblem(0, "presign 未返回 " + member.toString());
    // The server may name a path of its own instead of a full address; that is completed by the
    // api.
    if (QUrl(address).isRelative()) co_return api_.resolved(address);
    co_return QUrl(address);
}

// The type stands in the wish and in the header alike: the address is signed for what the wish
// names, so both must agree.
QCoro::Task<> ObjectStorage::put(QString key, QByteArray content, QByteArray type, QByteArray cacheControl) {
    const QJsonObject wish{{"key", key}, {"contentType", QString::fromLatin1(type)}, {"size", content.size()}};
    auto signing = sign(wish);
    const QUrl address = co_await signing;
    // A limit of 0 leaves the length of the transfer open. Only the silence ends it.
    HttpRequest request{.method = "PUT",
                        .address = address,
                        .headers = {{"Content-Type", type}},
                        .body = content,
                        .limit = 0s,
                        .silence = longestSilence};
    if (!cacheControl.isEmpty()) request.headers << std::pair("Cache-Control", cacheControl);
    auto sending = http_.send(request);
    const HttpAnswer answer = co_await sending;
    expectTaken(answer, key);
}

// This is no coroutine: a file that is too large throws at the call itself, before there is a task
// to await.
QCoro::Task<QUrl> ObjectStorage::prepare(QString key, QString path, qint64 size) {
    if (size >= tooLarge)
        throw storageProblem(0, QStringLiteral("预签名简单 PUT 上限 5GB: %1 (%2B)").arg(key).arg(size));
    // The type comes from the path, not from the key. putFile() derives it again, so it needs the
    // same path.
    return sign({{"key", key}, {"contentType", QString::fromLatin1(contentTypeOf(path))}, {"size", size}});
}

QCoro::Task<> ObjectStorage::putFile(QUrl address, QString path, std::function<void(qint64)> progress,
                                     std::stop_token stop) {
    const HttpRequest request{.method = "PUT",
                              .address = address,
                              .headers = {{"Content-Type", contentTypeOf(path)}},
                              .limit = 0s,
                              .silence = longestSilence,
                              .stop = stop};
    auto sending = http_.upload(request, path, progress);
    const HttpAnswer answer = co_await sending;
    // Only the path goes into a Problem's text; the query of a signed address carries its
    // signature.
    expectTaken(answer, address.path());
}

QCoro::Task<QByteArray> ObjectStorage::read(QString key) {
    const QJsonObject wish{{"key", key}, {"method", "GET"}};
    auto signing = sign(wish);
    const QUrl address = co_await signing;
    // The object is held in memory, so it may have 256 MiB at most (256 << 20 = 268,435,456
    // bytes). Time is bounded by silence alone.
    const HttpRequest request{.address = address, .limit = 0s, .silence = 30s, .mostBytes = 256 << 20};
    auto sending = http_.send(request);
    HttpAnswer answer = co_await sending;
    if (answer.status != 200) throw storageProblem(answer.status, "GET " + key + " 失败");
    co_return std::move(answer.body);
}

QCoro::Task<> ObjectStorage::download(QString key, QString path, qint64 mostBytes, std::stop_token stop) {
    const QJsonObject wish{{"key", key}, {"method", "GET"}};
    auto signing = sign(wish);
    const QUrl address = co_await signing;
    // Unlike in read(), the 45 seconds are for the whole transfer, and the caller sets the largest
    // size.
    const HttpRequest request{.address = address, .limit = 45s, .mostBytes = mostBytes, .stop = stop};
    auto receiving = http_.download(request, path);
    const HttpAnswer answer = co_await receiving;
    if (answer.status != 200) throw storageProblem(answer.status, "下载 " + key + " 失败: " + answer.reason);
}

// The set is returned only when the server names no further page. A failure on the way throws, so
// nobody takes a part of the keys for all of them.
QCoro::Task<QSet<QString>> ObjectStorage::keys(QString prefix) {
    QSet<QString> found, cursors;
    QJsonObject wish{{"prefix", prefix}, {"maxKeys", 1000}};
    for (int page = 0; page < mostPages; ++page) {
        const VendorCall call{.method = "POST", .path = "/api/oss/list", .body = wish, .limit = 30s, .isSlow = true};
        auto asking = api_.askAsMachine(call);
        const QJsonObject answer = co_await asking;
        if (!json::flag(answer, u"ok") || !answer["keys"].isArray())
            throw storageProblem(0, "list 响应异常: " + QString::fromUtf8(json::compact(answer)));
        for (const QString &key : json::texts(answer, u"keys"))
            found << key;
        const QJsonValue next = answer["nextCursor"];
        // Null, missing and empty cursors all mean the last page.
        if (next.isNull() || next.isUndefined() || next == QString()) co_return std::move(found);
        // A cursor seen before would lead round in a circle: after c1 and c2, another c1 throws on
        // the third page.
        if (!next.isString() || cursors.contains(next.toString())) throw storageProblem(0, "list 分页游标无效或重复");
        cursors << next.toString();
        wish["cursor"] = next;
    }
    throw storageProblem(0, "list 分页数量超出安全上限");
}

// Any answer will do.
QCoro::Task<bool> ObjectStorage::isReachable() {
    // The status isn't looked at, so even a 404 counts as reachable. False means that the request
    // itself failed, for instance after 6 seconds without an answer.
    const HttpRequest request{.method = "HEAD", .address = base_, .limit = 6s};
    auto asking = http_.send(request);
    try {
        co_await asking;
        co_return true;
    } catch (const Problem &) {
    }
    co_return false;
}

// Only the last suffix counts, in any case: "A.JPG" is image/jpeg. An unknown or missing one gives
// the general binary type.
QByteArray contentTypeOf(const QString &path) {
    static const QHash<QString, QByteArray> types{{"jpg", "image/jpeg"},
                                                  {"jpeg", "image/jpeg"},
                                                  {"png", "image/png"},
                                                  {"gif", "image/gif"},
                                                  {"webp", "image/webp"},
                                                  {"mp4", "video/mp4"},
                                                  {"json", "application/json; charset=utf-8"},
                                                  {"html", "text/html; charset=utf-8"},
                                                  {"htm", "text/html; charset=utf-8"}};
    return types.value(QFileInfo(path).suffix().toLower(), "application/octet-stream");
}
