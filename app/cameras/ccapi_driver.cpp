/*
 * Serves Canon bodies on the Wi-Fi by turning driver calls into calls on the CcapiCamera that
 * belongs to the device key. cameraFor() creates that object when a key is first used and finds it
 * again later, so a key works even before its camera has been added. add() looks at a camera once
 * and, if it is listed then, enters it into added_ and starts the timer. From then on discover()
 * looks at the added ones every three seconds, and lookAt() reports through devicesChanged().
 */
#include "cameras/ccapi_driver.h"

#include "cameras/ccapi_values.h"

#include <QCoreApplication>
#include <QDebug>

using namespace std::chrono_literals;

static void note(const QString &line) { qInfo().noquote() << "[CanonCcapiDriver]" << line; }

CanonCcapiDriver::CanonCcapiDriver(std::chrono::milliseconds patience) : patience_(patience) {
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { http_.close(); });
    looking_.setInterval(3s);
    connect(&looking_, &QTimer::timeout, this,
            [this] { async::detach(this, discarded(discover()), [](const Problem &) {}); }); // never fails
}

// Opening takes two questions, a shot a shutter, a file to wait for and one to fetch, on a slow Wi-Fi.
CameraTimeouts CanonCcapiDriver::timeouts() const { return {.open = 10s, .capture = 75s}; }

CcapiCamera &CanonCcapiDriver::cameraFor(const QString &deviceKey) {
    const QStringList parts = deviceKey.split(':');
    if (parts.size() < 3 || parts[0] != "ccapi") throw Problem("无效的 CCAPI deviceId: " + deviceKey, "UNKNOWN_CAMERA");
    bool isPort = false;
    const int port = parts[2].toInt(&isPort);
    // The key is put together anew, so that different spellings share one object: "ccapi:cam:x"
    // has no number as its port and becomes "ccapi:cam:8080". Nothing is erased from known_, so
    // the reference stays valid as long as the driver lives.
    const QString key = QString("ccapi:%1:%2").arg(parts[1]).arg(isPort ? port : 8080);
    auto &camera = known_[key];
    if (!camera) {
        camera = std::make_unique<CcapiCamera>(http_, key, parts[1], isPort ? port : 8080, patience_);
        connect(camera.get(), &CcapiCamera::photoCameLate, this, &CameraDriver::photoCameLate);
    }
    return *camera;
}

CameraList CanonCcapiDriver::cameras() const {
    CameraList list;
    for (const auto &[camera, look] : added_)
        if (camera->listed()) list.push_back(*camera->listed());
    // added_ is ordered by pointer, which may differ from run to run; sorting by id gives a steady
    // order.
    std::ranges::sort(list, {}, &CameraDescriptor::id);
    return list;
}

QCoro::Task<bool> CanonCcapiDriver::add(QString host, int port) {
    // The colon separates the parts of a key: host "cam:80" with port 8080 would be split with 80
    // as the port.
    if (host.contains(':')) co_return false;
    CcapiCamera *camera = &cameraFor(QString("ccapi:%1:%2").arg(host).arg(port));
    auto looking = camera->look();
    co_await looking;
    if (!camera->listed()) co_return false;
    added_[camera];
    looking_.start();
    note("设备变更: " + camera->listed()->id + ": true");
    emit devicesChanged(cameras());
    co_return true;
}

QCoro::Task<CameraList> CanonCcapiDriver::discover() {
    std::vector<async::Shared<void>> looks;
    for (auto &[camera, look] : added_)
        looks.emplace_back(look.run([this, camera = camera] { return lookAt(camera); }));
    // This loop runs over the local list and not over added_, since add() may enter another camera
    // while a look is awaited.
    for (const auto &look : looks) {
        QFuture<void> ended = look.future();
        co_await ended;
    }
    co_return cameras();
}

// Each is told of as it answers: one that is gone keeps nobody waiting.
QCoro::Task<> CanonCcapiDriver::lookAt(CcapiCamera *camera) {
    // A camera at work isn't asked, and keeps the listing it had.
    if (camera->isBusy()) co_return;
    const bool wasListed = camera->listed().has_value();
    auto looking = camera->look();
    if (!co_await looking) co_return;
    const CameraList list = cameras();
    if (wasListed != camera->listed().has_value())
        note(QString("设备变更: %1: %2, 总设备=%3")
                 .arg(camera->deviceKey(), wasListed ? "false" : "true")
                 .arg(list.size()));
    // Sent after a look that returned true even if the camera was listed before and still is; only
    // the log line needs a change.
    emit devicesChanged(list);
}

// Not a coroutine itself: an invalid key throws at the call, not when the task is awaited.
QCoro::Task<> CanonCcapiDriver::connectCamera(QString deviceKey) { return cameraFor(deviceKey).requireAnswer(); }

std::unique_ptr<LiveFrames> CanonCcapiDriver::liveViewFrames(const QString &deviceKey) {
    return cameraFor(deviceKey).liveView().watch();
}

QCoro::Task<QByteArray> CanonCcapiDriver::capture(QString deviceKey, ShotWish wish) {
    auto shot = cameraFor(deviceKey).capture(wish);
    QByteArray photo = co_await shot;
    if (wish.copyOnCard) emit copyOnCardTold(deviceKey, true); // it keeps each of its photos
    co_return std::move(photo);
}

QCoro::Task<CameraProperty> CanonCcapiDriver::getProperty(QString deviceKey, quint32 code) {
    // An empty name means that ccapi_values has no such setting. The caller gets an empty
    // property, and no camera is looked up.
    if (ccapi::nameOf(code).isEmpty()) {
        note("getProperty: 未映射的 propertyId=0x" + QString::number(code, 16));
        co_return CameraProperty();
    }
    auto reading = cameraFor(deviceKey).readSetting(code);
    const BrandParam setting = co_await reading;
    CameraProperty property{setting.current};
    for (const auto &option : setting.options)
        property.options.push_back(option.value);
    co_return std::move(property);
}

QCoro::Task<> CanonCcapiDriver::setProperty(QString deviceKey, quint32 code, qint64 value) {
    if (ccapi::nameOf(code).isEmpty()) {
        note("setProperty: 未映射的 propertyId=0x" + QString::number(code, 16));
        co_return;
    }
    auto writing = cameraFor(deviceKey).writeSetting(code, value);
    co_await writing;
}

QCoro::Task<QList<BrandParam>> CanonCcapiDriver::parameters(QString deviceKey) {
    QList<BrandParam> settings;
    // They are read one after another; if one throws, the whole list is lost.
    for (const quint32 code : {ccapi::aperture, ccapi::shutterSpeed, ccapi::iso, ccapi::whiteBalance}) {
        auto reading = cameraFor(deviceKey).readSetting(code);
        settings << co_await reading;
    }
    co_return std::move(settings);
}

QCoro::Task<BrandParam> CanonCcapiDriver::setParameter(QString deviceKey, QString name, qint64 value) {
    const quint32 code = ccapi::propertyOf(name);
    auto writing = setProperty(deviceKey, code, value);
    co_await writing;
    // Read again after the change, so the result is the setting as readSetting() finds it, not the
    // value that was asked for.
    auto reading = cameraFor(deviceKey).readSetting(code);
    co_return co_await reading;
}
