#include "cameras/ccapi_client.h"

#include "base/json.h"

#include <QElapsedTimer>

using namespace std::chrono_literals;
using camera::ErrorKind;

static QUrl addressOf(const QString &host, int port) {
    QUrl address;
    address.setScheme("http");
    address.setHost(host);
    address.setPort(port);
    return address;
}

CcapiClient::CcapiClient(HttpClient &http, const QString &host, int port)
    : http_(http), address_(addressOf(host, port)) {}

// Its own words tell what hinders it.
static CameraError refusal(const QString &title, const HttpAnswer &answer) {
    const QString words = QString::fromUtf8(answer.body.left(200));
    const QString reason = title + QString("%1 ").arg(answer.status) + words;
    if (words.contains("focus", Qt::CaseInsensitive))
        return {CcapiClient::refused,
                ErrorKind::protocol,
                "wifi",
                false,
                "相机无法合焦；请将对焦区域对准光线充足、有文字或边缘的目标后重试",
                reason};
    if (words.contains("card", Qt::CaseInsensitive))
        return {CcapiClient::refused,
                ErrorKind::protocol,
                "wifi",
                false,
                "相机无法写入存储卡：请检查存储卡是否已满或未插入",
                reason};
    if (answer.status == 503) return {CcapiClient::busy, ErrorKind::busy, "wifi", true, "相机正忙，请稍候再试", reason};
    return {CcapiClient::refused, ErrorKind::protocol, "wifi", false, "相机拒绝了这项操作", reason};
}

QCoro::Task<HttpAnswer> CcapiClient::send(HttpRequest request, QString path) {
    request.address = address_;
    request.address.setPath("/ccapi/ver100" + path);
    const QString title = QString::fromLatin1(request.method) + ' ' + path + " 失败: ";
    std::optional<CameraError> problem;
    HttpAnswer answer;
    try {
        auto sending = http_.send(request);
        answer = co_await sending;
    } catch (const Problem &failure) {
        problem.emplace("CAMERA_UNREACHABLE", ErrorKind::connectionLost, "wifi", true,
                        "相机没有回应，请检查它的电源和 Wi-Fi", title + failure.logged());
    }
    if (!problem && answer.status != 200) problem = refusal(title, answer);
    if (problem) throw CameraError(*problem);
    co_return std::move(answer);
}

static CameraError foreignAnswer(const QString &path, const QByteArray &body) {
    return {"FOREIGN_ANSWER",
            ErrorKind::protocol,
            "wifi",
            false,
            "这个地址上回应的不是相机，请检查 Wi-Fi",
            path + ": " + QString::fromUtf8(body.left(80)).simplified()};
}

QCoro::Task<QJsonObject> CcapiClient::read(QString path, std::chrono::milliseconds limit) {
    const HttpRequest request{.headers = {{"Accept", "application/json"}}, .limit = limit};
    auto reading = send(request, path);
    const HttpAnswer answer = co_await reading;
    const auto told = json::parseObject(answer.body);
    if (!told) throw foreignAnswer(path, answer.body);
    co_return QJsonObject(*told);
}

QCoro::Task<QByteArray> CcapiClient::readPicture(QString path, HttpRequest patience) {
    patience.mostBytes = 256 << 20;
    auto reading = send(patience, path);
    HttpAnswer answer = co_await reading;
    if (!answer.body.startsWith("\xFF\xD8\xFF")) throw foreignAnswer(path, answer.body);
    co_return std::move(answer.body);
}

// Never sent twice: the camera may have done it although its answer got lost.
QCoro::Task<> CcapiClient::change(QByteArray method, QString path, QJsonObject wish) {
    const HttpRequest request{.method = method,
                              .headers = {{"Content-Type", "application/json"}, {"Accept", "application/json"}},
                              .body = json::compact(wish),
                              .limit = method == "PUT" ? 10s : 15s,
                              .once = true};
    auto sending = send(request, path);
    co_await sending;
}

QCoro::Task<> CcapiClient::changeWhenFree(QByteArray method, QString path, QJsonObject wish) {
    QElapsedTimer patience;
    patience.start();
    for (;;) {
        try {
            auto changing = change(method, path, wish);
            co_await changing;
            co_return;
        } catch (const CameraError &problem) {
            if (problem.code() != busy || patience.hasExpired(10'000)) throw;
        }
        const auto moment = 100ms;
        co_await QCoro::sleepFor(moment);
    }
}
