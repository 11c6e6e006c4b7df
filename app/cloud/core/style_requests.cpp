/*
 * Gets a styled picture for a photo from the AI service and keeps what was paid for within reach
 * when the download fails. stylize turns a Problem into an empty result and a text; paint names
 * the wish by hash, orders it unless an address is already waiting, and fetches the picture. An
 * address stays in unfetched_ until fetch returns, so asking again after a broken line downloads
 * without a second order.
 */
#include "cloud/core/style_requests.h"

#include "base/json.h"
#include "base/worker.h"
#include "core/server_address.h"

#include <QCryptographicHash>
#include <QUuid>

using namespace std::chrono_literals;

// 67,108,864 bytes, the bound for pictures inside an answer as well as for downloads.
static constexpr qint64 mostBytes = 64 << 20;

StyledAnswer readStyledAnswer(const HttpAnswer &answer) {
    // Parameters and case are removed first: "Image/JPEG; q=1" is compared as "image/jpeg".
    const QByteArray type = answer.header("content-type").split(';').first().trimmed().toLower();
    if (type == "image/jpeg" || type == "image/png") return {answer.body, {}};
    const auto object = json::parseObject(answer.body);
    if (!object) throw Problem("服务器返回格式异常", "no_json");
    if (const QString text = json::text(*object, u"imageBase64"); !text.isEmpty()) {
        // By default Qt skips characters that aren't base64 and would hand on a damaged picture;
        // here the first one makes the decoding fail.
        const auto picture = QByteArray::fromBase64Encoding(text.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
        if (!picture) throw Problem("服务器返回的图片已损坏", "no_base64");
        return {*picture, {}};
    }
    const QUrl address(json::text(*object, u"imageUrl"), QUrl::StrictMode);
    if (!isWebAddress(address)) throw Problem("服务器没有返回图片", "no_picture");
    return {{}, address};
}

// An empty result may also come without an exception, when order or fetch has set problem_ itself.
// A success doesn't clear problem_, so it means something only after an empty result.
QCoro::Task<QByteArray> StyleRequests::stylize(QByteArray jpeg, QString style) {
    auto painting = paint(jpeg, style);
    try {
        co_return co_await painting;
    } catch (const Problem &problem) {
        qWarning().noquote() << "[VendorApi] AI 风格化失败:" << problem.logged();
        problem_ = problem.text();
    }
    co_return QByteArray();
}

QCoro::Task<QByteArray> StyleRequests::paint(QByteArray jpeg, QString style) {
    // Hashing runs in a worker, so a large photo doesn't hold up the caller's thread. The
    // connection is part of the key, so an address isn't used for another one.
    const QByteArray wish = QByteArray::number(connection()) + ' ' + style.toUtf8() + ' ';
    const auto name = [=] { return wish + QCryptographicHash::hash(jpeg, QCryptographicHash::Blake2b_256); };
    auto naming = async::inWorker(name);
    const QByteArray key = co_await naming;
    // Remembers whether the address is left over from an earlier call, which decides below whether
    // a new order may be placed.
    const bool isPaid = unfetched_.contains(key);
    if (!isPaid) {
        auto ordering = order(jpeg, style);
        const StyledAnswer styled = co_await ordering;
        if (styled.address.isEmpty()) co_return QByteArray(styled.picture);
        unfetched_[key] = styled.address;
    }
    // If this throws, the line that removes the key isn't reached and the address waits for the
    // next try.
    auto fetching = fetch(unfetched_[key]);
    const QByteArray picture = co_await fetching;
    unfetched_.remove(key);
    // Empty means a 4xx. A fresh address that fails so ends here, without paying again; only a
    // leftover one leads to a new order, and its key is gone by then.
    if (!picture.isEmpty() || !isPaid) co_return QByteArray(picture);
    auto painting = paint(jpeg, style); // the server keeps none for ever
    co_return co_await painting;
}

QCoro::Task<StyledAnswer> StyleRequests::order(QByteArray jpeg, QString style) {
    if (api_.machineId().isEmpty()) throw Problem("本机身份尚未初始化", "no_machine");
    QElapsedTimer time;
    time.start();
    const QString request = QUuid::createUuid().toString(QUuid::WithoutBraces);
    const VendorCall call{.method = "POST",
                          .path = "/api/ai/stylize",
                          .body = {{"styleId", style}, {"requestId", request}},
                          .limit = 135s};
    auto asking = api_.orderAsMachine(call, jpeg);
    const HttpAnswer answer = co_await asking;
    // A refusal doesn't throw: the empty StyledAnswer has no address, so paint returns its empty
    // picture and problem_ keeps the server's text or the status.
    if (!answer.isGood()) {
        qWarning("[VendorApi] AI 风格化返回 %d", answer.status);
        const QString general = QStringLiteral("请求失败 (%1)").arg(answer.status);
        problem_ = json::text(json::parseObject(answer.body).value_or(QJsonObject()), u"error", general);
        co_return StyledAnswer();
    }
    const QByteArray timing = answer.header("server-timing");
    qInfo("[AiStyle] requestMs=%lld responseBytes=%lld serverTiming=%s", time.elapsed(), answer.body.size(),
          timing.isEmpty() ? "unavailable" : timing.constData());

    auto reading = async::inWorker([answer] { return readStyledAnswer(answer); });
    const StyledAnswer styled = co_await reading;
    if (styled.picture.size() > mostBytes) throw Problem("服务器返回的图片过大", "too_large");
    co_return StyledAnswer(styled);
}

// A guest waits for it, so a line that stays down ends it soon.
QCoro::Task<QByteArray> StyleRequests::fetch(QUrl address) {
    // The minute covers all tries together. There are at most three, with pauses of 1 s and 2 s
    // between them; at the third failure pause is 4 s and the problem goes to the caller.
    const QDeadlineTimer patience(60s);
    for (auto pause = 1s;; pause *= 2) {
        // Without our name and keys: it may lie anywhere.
        const HttpRequest request{.address = address,
                                  .limit = std::max(1ms, std::chrono::milliseconds(patience.remainingTime())),
                                  .silence = 30s,
                                  .mostBytes = mostBytes,
                                  .alone = true};
        try {
            auto fetching = http_.send(request);
            const HttpAnswer answer = co_await fetching;
            const bool isPage = answer.header("content-type").startsWith("text/"); // a hotel's, for its Wi-Fi
            if (answer.isGood() && !isPage) co_return QByteArray(answer.body);
            // A 4xx is final and gives an empty result. Anything else, including a text page with
            // status 200, is thrown as unreachable so that the catch below tries again.
            if (answer.status / 100 != 4)
                throw Problem("图片无法下载", HttpClient::unreachable, "HTTP " + QString::number(answer.status));
            qWarning("[VendorApi] AI 图片已不可下载 HTTP %d", answer.status);
            problem_ = QStringLiteral("图片无法下载");
            co_return QByteArray();
        } catch (const Problem &problem) {
            if (problem.code() != HttpClient::unreachable || pause > 2s) throw;
        }
        // C++ allows no co_await inside a catch block, so the pause stands after it.
        co_await QCoro::sleepFor(pause);
    }
}
