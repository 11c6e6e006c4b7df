#include "cameras/ccapi_camera.h"

#include "cameras/ccapi_values.h"

#include <QDebug>
#include <QJsonArray>
#include <QRegularExpression>

using namespace std::chrono_literals;
using camera::ErrorKind;

namespace {

bool isJpeg(const QString &path) { return path.endsWith(".jpg", Qt::CaseInsensitive); }

// Also of a whole address: a photo is always fetched from the camera that took it.
QString photoPath(const QString &told) {
    static const QRegularExpression version("^/ccapi/ver\\d+(?=/)");
    return QUrl(told).path().remove(version);
}

// Their numbers grow. Of several, the last one is that of the last shot.
QString newestJpeg(const QStringList &paths) {
    QString newest;
    for (const QString &path : paths)
        if (isJpeg(path)) newest = std::max(newest, path);
    return newest;
}

} // namespace

CcapiCamera::CcapiCamera(HttpClient &http, const QString &deviceKey, const QString &host, int port,
                         std::chrono::milliseconds patience)
    : deviceKey_(deviceKey), patience_(patience), client_(http, host, port) {}

QCoro::Task<bool> CcapiCamera::look() {
    std::optional<CameraDescriptor> found;
    try {
        auto asking = client_.read("/deviceinformation", 5s);
        const QJsonObject told = co_await asking;
        found.emplace();
        found->id = deviceKey_;
        found->name = told["productname"].toString(told["modelname"].toString("Canon CCAPI Camera"));
        found->model = found->name;
        found->manufacturer = "Canon";
        found->transport = camera::Transport::wifi;
        found->body = bodyOf(found->manufacturer, told["serialnumber"].toString(), {});
        auto askingBattery = client_.read("/devicestatus/battery", 3s);
        const QJsonObject battery = co_await askingBattery;
        bool isNumber = false;
        const int percent = battery["level"].toVariant().toString().toInt(&isNumber); // many say "half"
        if (isNumber) found->batteryPercent = percent;
    } catch (const Problem &) { // it is away, or doesn't tell its battery
    }
    const bool isNews = found != listed_;
    listed_ = found;
    if (found && (missing_ || !late_.empty()) && !isBusy_)
        async::detach(this, photos_.run([this] { return fetchLate(); }), [](const Problem &) {}); // tried again
    co_return isNews;
}

QCoro::Task<> CcapiCamera::requireAnswer() {
    QString problem;
    try {
        auto asking = client_.read("/deviceinformation", 8s);
        co_await asking;
        co_return;
    } catch (const Problem &failure) {
        problem = failure.logged();
    }
    throw CameraError("CAMERA_OFFLINE", ErrorKind::connectionLost, "open", true, "CCAPI 相机离线", problem);
}

QCoro::Task<QStringList> CcapiCamera::newPhotos() {
    auto polling = client_.read("/event/polling", 10s);
    const QJsonObject news = co_await polling;
    QStringList paths;
    for (const QJsonValue &told : news["addedcontents"].toArray())
        paths << photoPath(told.toString());
    co_return std::move(paths);
}

QCoro::Task<QByteArray> CcapiCamera::readPhoto(QString path, std::chrono::milliseconds limit, std::stop_token stop) {
    const HttpRequest patience{.limit = limit, .silence = 15s, .stop = stop};
    auto reading = client_.readPicture(path, patience);
    co_return co_await reading;
}

// What the camera has announced until now belongs to earlier shots.
QCoro::Task<> CcapiCamera::findMissing() {
    auto asking = newPhotos();
    const QStringList told = co_await asking;
    if (!missing_) co_return;
    const QString path = newestJpeg(told);
    if (!path.isEmpty()) late_ << Late{missing_->shotId, path};
    if (!path.isEmpty() || missing_->given.hasExpired()) missing_.reset();
}

QCoro::Task<> CcapiCamera::fetchLate() {
    isBusy_ = true;
    const auto end = qScopeGuard([this] { isBusy_ = false; });
    co_await findMissing();
    while (!late_.empty()) {
        const Late wanted = late_.first();
        QByteArray photo;
        try {
            auto reading = readPhoto(wanted.path, 0s, fetching_.get_token()); // minutes, on a crowded Wi-Fi
            photo = co_await reading;
        } catch (const CameraError &problem) {
            if (problem.code() != CcapiClient::refused) throw;
            qWarning().noquote() << "[CanonCcapiDriver] a photo is gone:" << problem.logged();
        }
        late_.removeFirst();
        if (photo.isEmpty()) continue;
        qInfo().noquote() << "[CanonCcapiDriver] late photo:" << wanted.path;
        emit photoCameLate({deviceKey_, wanted.shotId, photo});
    }
}

QCoro::Task<> CcapiCamera::fire(QString shotId) {
    QElapsedTimer patience;
    patience.start();
    bool isAtWork = missing_.has_value();
    for (;;) {
        if (isAtWork) { // else the earlier photo may be announced when the new one is awaited
            auto resting = liveView_.switchOn();
            co_await resting;
        }
        co_await findMissing();
        const std::optional<Missing> before = std::exchange(missing_, Missing{shotId});
        try {
            auto firing = client_.change("POST", "/shooting/control/shutterbutton", {{"af", true}});
            co_await firing;
            co_return;
        } catch (const CameraError &problem) {
            if (problem.category == ErrorKind::connectionLost) throw; // perhaps it has fired
            missing_ = before;
            if (problem.code() != CcapiClient::busy || patience.hasExpired(10'000)) throw;
        }
        isAtWork = true;
    }
}

QCoro::Task<QString> CcapiCamera::awaitPhoto() {
    QElapsedTimer patience;
    patience.start();
    bool hasRaw = false;
    while (!patience.hasExpired(15'000)) {
        auto asking = newPhotos();
        const QStringList paths = co_await asking;
        QString photo = newestJpeg(paths);
        if (!photo.isEmpty()) co_return std::move(photo);
        hasRaw = hasRaw || !paths.isEmpty();
        const auto moment = 50ms;
        co_await QCoro::sleepFor(moment);
    }
    if (hasRaw) throw Problem("相机只拍了 RAW，没有 JPEG：请在相机上把图像画质改为 JPEG", "RAW_ONLY");
    throw CameraError("NO_PHOTO", ErrorKind::timeout, "shutter", true, "拍照后等待新文件超时");
}

QCoro::Task<QByteArray> CcapiCamera::capture(ShotWish wish) {
    fetching_.request_stop();
    auto shot = photos_.run([this, wish] { return captureNow(wish); });
    co_return co_await shot;
}

QCoro::Task<QByteArray> CcapiCamera::captureNow(ShotWish wish) {
    isBusy_ = true;
    liveView_.pause(true);
    const auto end = qScopeGuard([this] {
        isBusy_ = false;
        fetching_ = std::stop_source();
        liveView_.pause(false);
    });
    auto firing = fire(wish.id);
    co_await firing;
    auto waiting = awaitPhoto();
    const QString path = co_await waiting;
    missing_.reset();
    late_ << Late{wish.id, path};
    auto reading = readPhoto(path, patience_);
    QByteArray photo = co_await reading;
    late_.removeLast();
    co_return std::move(photo);
}

QCoro::Task<BrandParam> CcapiCamera::readSetting(quint32 code) {
    const QString name = ccapi::nameOf(code);
    auto reading = client_.read("/shooting/settings/" + name, 10s);
    const QJsonObject told = co_await reading;
    BrandParam setting{name, ccapi::codeOf(code, told["value"].toString()).value_or(-1)};
    for (const QJsonValue &word : told["ability"].toArray())
        if (const auto value = ccapi::codeOf(code, word.toString()))
            setting.options << BrandParam::Option{*value, word.toString()};
    setting.isWritable = setting.options.size() > 1;
    co_return std::move(setting);
}

// Bodies differ in how they write a value: each gets its own word back.
QCoro::Task<> CcapiCamera::writeSetting(quint32 code, qint64 value) {
    const QString path = "/shooting/settings/" + ccapi::nameOf(code);
    auto reading = client_.read(path, 10s);
    const QJsonObject told = co_await reading;
    std::optional<QString> wanted = ccapi::wordFor(code, value);
    for (const QJsonValue &word : told["ability"].toArray())
        if (ccapi::codeOf(code, word.toString()) == value) wanted = word.toString();
    const char *name = code == ccapi::whiteBalance ? "WB" : code == ccapi::aperture ? "Av" : "Tv";
    if (!wanted) throw Problem(QString("无效的 %1 Eds 值: %2").arg(name).arg(value), "UNKNOWN_VALUE");
    auto writing = client_.changeWhenFree("PUT", path, {{"value", *wanted}});
    co_await writing;
}
