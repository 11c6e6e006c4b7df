#include "cloud/core/style_requests.h"

#include "base/json.h"
#include "base/worker.h"
#include "core/server_address.h"

#include <QUuid>

using namespace std::chrono_literals;

static constexpr qint64 mostBytes = 64 << 20;

StyledAnswer readStyledAnswer(const HttpAnswer &answer) {
    const QByteArray type = answer.header("content-type").split(';').first().trimmed().toLower();
    if (type == "image/jpeg" || type == "image/png") return {answer.body, {}};
    const auto object = json::parseObject(answer.body);
    if (!object) throw Problem("服务器返回格式异常", "no_json");
    if (const QString text = json::text(*object, u"imageBase64"); !text.isEmpty()) {
        const auto picture = QByteArray::fromBase64Encoding(text.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
        if (!picture) throw Problem("服务器返回的图片已损坏", "no_base64");
        return {*picture, {}};
    }
    const QUrl address(json::text(*object, u"imageUrl"), QUrl::StrictMode);
    if (!isWebAddress(address)) throw Problem("服务器没有返回图片", "no_picture");
    return {{}, address};
}

QCoro::Task<QByteArray> StyleRequests::stylize(QByteArray jpeg, QString style) {
    auto ordering = order(jpeg, style);
    try {
        co_return co_await ordering;
    } catch (const Problem &problem) {
        qWarning().noquote() << "[VendorApi] AI 风格化失败:" << problem.logged();
    }
    co_return QByteArray();
}

QCoro::Task<QByteArray> StyleRequests::order(QByteArray jpeg, QString style) {
    if (api_.machineId().isEmpty()) co_return QByteArray();
    QElapsedTimer time;
    time.start();
    const QString request = QUuid::createUuid().toString(QUuid::WithoutBraces);
    const VendorCall call{.method = "POST",
                          .path = "/api/ai/stylize",
                          .body = {{"styleId", style}, {"requestId", request}},
                          .limit = 135s};
    auto asking = api_.orderAsMachine(call, jpeg);
    const HttpAnswer answer = co_await asking;
    if (!answer.isGood()) {
        qWarning("[VendorApi] AI 风格化返回 %d", answer.status);
        co_return QByteArray();
    }
    const QByteArray timing = answer.header("server-timing");
    qInfo("[AiStyle] requestMs=%lld responseBytes=%lld serverTiming=%s", time.elapsed(), answer.body.size(),
          timing.isEmpty() ? "unavailable" : timing.constData());

    auto reading = async::inWorker([answer] { return readStyledAnswer(answer); });
    StyledAnswer styled = co_await reading;
    if (!styled.address.isEmpty()) {
        const HttpRequest picture{.address = styled.address, .limit = 30s, .mostBytes = mostBytes, .alone = true};
        auto fetching = http_.send(picture); // without our name and keys: it may lie anywhere
        const HttpAnswer fetched = co_await fetching;
        if (!fetched.isGood()) throw Problem("图片无法下载", "no_picture", "HTTP " + QString::number(fetched.status));
        styled.picture = fetched.body;
    }
    if (styled.picture.size() > mostBytes) throw Problem("服务器返回的图片过大", "too_large");
    co_return QByteArray(styled.picture);
}
