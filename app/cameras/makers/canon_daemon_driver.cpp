#include "cameras/makers/canon_daemon_driver.h"

#include "base/files.h"
#include "base/json.h"
#include "base/single_flight.h"
#include "base/worker.h"
#include "cameras/core/camera_op_log.h"

#include <QDebug>

using namespace std::chrono_literals;

static const QString deviceId = "canon_daemon:0";

static void note(const QString &line) { qInfo().noquote() << "[CanonDaemonDriver]" << line; }

CanonDaemonDriver::CanonDaemonDriver(SdkHostProgram daemon)
    : daemon_(std::move(daemon)), live_([this](QString) { return fetchFrame(); }) {}

// Talking to the daemon

QCoro::Task<bool> CanonDaemonDriver::ensureReady() {
    if (isReady_) co_return true;
    try {
        auto starting = daemon_.request("ready");
        co_await starting;
        isReady_ = true;
    } catch (const std::exception &error) {
        note("启动失败: " + QString::fromUtf8(error.what()));
    }
    co_return bool(isReady_);
}

QCoro::Task<SdkHostProcess::Answer> CanonDaemonDriver::ask(QString command, QJsonObject arguments,
                                                           std::chrono::milliseconds limit) {
    auto starting = ensureReady();
    if (!co_await starting) throw Problem("Canon daemon 未就绪");
    try {
        auto asking = daemon_.request(command, arguments, limit, SdkHostProcess::Never);
        co_return co_await asking;
    } catch (const Problem &problem) {
        if (problem.code() != SdkHostProcess::refused) isReady_ = showsLive_ = false;
        throw;
    }
}

// The camera

QCoro::Task<CameraList> CanonDaemonDriver::discover() {
    auto starting = ensureReady();
    CameraList cameras;
    if (co_await starting)
        cameras.push_back({.id = deviceId, .name = "Canon", .model = "Canon", .manufacturer = "Canon"});
    co_return std::move(cameras);
}

QCoro::Task<> CanonDaemonDriver::connectCamera(QString deviceKey) {
    auto starting = ensureReady();
    if (!co_await starting)
        throw CameraError("CONNECT_FAILED", camera::ErrorKind::connectionLost, "open", true,
                          "Canon daemon 启动失败: " + deviceKey);
}

QCoro::Task<> CanonDaemonDriver::rebuild(QString deviceKey) {
    isReady_ = showsLive_ = false;
    auto ending = daemon_.resetSession();
    co_await ending;
    auto starting = ensureReady();
    const bool isConfirmed = co_await starting;
    writeOpLine({.deviceKey = deviceKey, .driver = driverToken(id()), .command = "rebuildHost"},
                camera::CommandKind::reconnect, "evt", {}, isConfirmed ? "ok" : "skip:gaveUp");
    if (!isConfirmed) throw Problem("Canon host 重建未确认，禁止新 owner 接管");
}

QCoro::Task<QByteArray> CanonDaemonDriver::fetchFrame() {
    if (!std::exchange(showsLive_, true)) {
        auto resuming = resumeLiveView({});
        co_await resuming;
    }
    auto asking = ask("frame");
    const SdkHostProcess::Answer answer = co_await asking;
    co_return QByteArray(answer.picture());
}

QCoro::Task<> CanonDaemonDriver::resumeLiveView(QString) {
    try {
        auto resuming = ask("resume_preview");
        co_await resuming;
    } catch (const std::exception &error) {
        note("预览恢复指令未发送，等待连接恢复: " + QString::fromUtf8(error.what()));
    }
}

QCoro::Task<> CanonDaemonDriver::cancelPrepare(QString) { return discarded(ask("cancel_prefocus")); }

QCoro::Task<QByteArray> CanonDaemonDriver::capture(QString, ShotWish wish) {
    constexpr int computer = 2, both = 3;
    auto configuring = ask("configure", {{"saveTo", wish.copyOnCard ? both : computer}});
    co_await configuring;
    auto shooting = ask("capture", {}, 45s);
    const SdkHostProcess::Answer answer = co_await shooting;
    co_return QByteArray(answer.picture());
}

// Movies

QCoro::Task<bool> CanonDaemonDriver::startMovie(MovieWish wish) {
    QJsonObject arguments{{"recordAudio", wish.hasSound}, {"audioDevice", wish.microphone.toInt()}};
    const auto &overlay = wish.overlay;
    if (overlay) {
        arguments["tplPath"] = overlay->file;
        arguments["tplW"] = overlay->size.width();
        arguments["tplH"] = overlay->size.height();
        arguments["slotX"] = overlay->slot.x();
        arguments["slotY"] = overlay->slot.y();
        arguments["slotW"] = overlay->slot.width();
        arguments["slotH"] = overlay->slot.height();
    }
    auto starting = ask("movie_start", arguments);
    const QJsonObject reply = (co_await starting).result;
    const auto value = [&reply](QStringView key) { return QString::number(json::integer(reply, key, -1)); };
    if (value(u"ok") == "0") {
        note(
            "movie_start ok=0 录制已开始" +
            (overlay ? QString("（套模板 %1x%2）").arg(overlay->size.width()).arg(overlay->size.height()) : QString()));
        co_return true;
    }
    if (wish.hasSound && value(u"audioReady") == "0")
        throw Problem("麦克风无法打开，请在 Windows 设置 → 隐私和安全性 → 麦克风中允许桌面应用访问，或选择其他麦克风");
    note("movie_start 失败 ok=" + value(u"ok") + " rc1=" + value(u"rc1") + " rc2=" + value(u"rc2") +
         " 属性受支持=" + value(u"prop") + " 会话=" + value(u"session"));
    co_return false;
}

QCoro::Task<QByteArray> CanonDaemonDriver::stopMovie() {
    auto stopping = ask("movie_stop", {}, 60s);
    const QString path = json::text((co_await stopping).result, u"path"); // too large for a line
    auto reading = async::inWorker([path] { return readFile(path); });
    QByteArray movie = co_await reading;
    if (movie.isEmpty()) throw Problem("录像无法读取", "NO_MOVIE", path);
    co_return std::move(movie);
}

QCoro::Task<double> CanonDaemonDriver::soundLevel() {
    auto asking = ask("movie_audio_status");
    const double level = json::number((co_await asking).result, u"level");
    co_return std::clamp(level / 100, 0.0, 1.0);
}

QCoro::Task<QList<Microphone>> CanonDaemonDriver::microphones() {
    auto asking = ask("movie_audio_devices");
    const QJsonObject reply = (co_await asking).result;
    QList<Microphone> devices;
    for (const QJsonValue &device : json::array(reply, u"devices"))
        devices << Microphone{device["id"].toVariant().toString(), device["name"].toVariant().toString()};
    co_return std::move(devices);
}
