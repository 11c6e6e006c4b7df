/*
 * Stands between the pages and the cameras: it makes one device object and one command actor for
 * each camera key, on first need, and keeps them. Commands that need a connection go through
 * connectedActor(), which finds the actor, notes the camera as last used and waits until it is
 * connected. News runs the other way: a changed list first reaches the actors and then the pages,
 * and late photos and reports about the card come from the drivers. The stored configuration
 * decides which camera is the guests' and whether their photos leave a copy on its card.
 */
#include "cameras/camera_hub.h"

#include "cameras/core/network_cameras.h"

#include <QDebug>

using namespace camera;

// Marks the ids of test shots, so that a late photo of one can be told from a guest's and held
// back.
static const QString testShotEnding = "-test";

CameraHub::CameraHub(CameraService &service, HostLease &leases, CameraConfigStore &config)
    : service_(service), leases_(leases), config_(config) {
    // Qt calls slots in the order in which they were connected, so the actors know the new list
    // before devicesChanged reaches a page.
    connect(&service_, &CameraService::devicesChanged, this, &CameraHub::updateActors);
    // A camera on the network tells its serial number only when it is connected, which may be after it was chosen.
    connect(&service_, &CameraService::devicesChanged, this, [this] {
        const CameraConfig &choice = config_.current();
        const CameraDescriptor *chosen = findCamera(service_.devices(), choice.cameraId);
        // Only a choice that was stored without a serial number is completed; one that has it is
        // not overwritten here.
        if (!chosen || chosen->body.isEmpty() || !choice.cameraBody.isEmpty()) return;
        if (!mayServe(*chosen, choice)) return;                                   // another one has its address now
        async::detach(this, chooseForGuests(chosen->id), [](const Problem &) {}); // with the next change of the list
    });
    connect(&service_, &CameraService::devicesChanged, this, &CameraHub::devicesChanged);
    const auto listen = [this](CameraDriver *driver) {
        connect(driver, &CameraDriver::photoCameLate, this, [this](const LatePhoto &photo) {
            if (!photo.shotId.endsWith(testShotEnding)) emit photoCameLate(photo);
        });
        connect(driver, &CameraDriver::copyOnCardTold, this, &CameraHub::rememberCard);
    };
    // Drivers may join at any moment, so those to come are listened to as well as those already
    // there.
    connect(&service_.registry(), &CameraDriverRegistry::driverAdded, this, listen);
    std::ranges::for_each(service_.registry().drivers(), listen);
}

CameraDevice *CameraHub::deviceFor(const CameraDescriptor &camera) {
    // An entry stays when its camera leaves the list, so a page's pointer keeps pointing at the
    // same object, which is only given the new descriptor when the camera is back.
    auto &device = devices_[camera.id];
    if (device)
        device->setDescriptor(camera);
    else
        device = std::make_unique<CameraDevice>(camera);
    return device.get();
}

std::vector<CameraDevice *> CameraHub::devices() {
    std::vector<CameraDevice *> devices;
    for (const auto &camera : service_.devices())
        devices.push_back(deviceFor(camera));
    return devices;
}

QCoro::Task<std::vector<CameraDevice *>> CameraHub::listDevices() {
    auto listing = service_.listDevices();
    co_await listing;
    co_return devices();
}

QCoro::Task<std::vector<CameraDevice *>> CameraHub::lookAnew() {
    auto looking = service_.forceRefreshAllCameras();
    co_await looking;
    co_return devices();
}

CameraList CameraHub::familiarCameras() const {
    CameraList cameras = service_.devices();
    std::erase_if(cameras, [this](const auto &camera) { return !mayServe(camera, config_.current()); });
    if (const CameraDescriptor *guests = pickSessionCamera(cameras, {}, config_.current())) {
        const auto place = cameras.begin() + (guests - cameras.data());
        // Moves the guests' camera to the front and keeps the order of the others: with A, B, C
        // and C chosen, place is index 2 and the result is C, A, B.
        std::rotate(cameras.begin(), place, place + 1);
    }
    return cameras;
}

CameraCommandActor &CameraHub::actorFor(const QString &deviceKey) {
    // An actor that exists is returned even if no driver knows its camera now. Only a new one
    // needs a driver, and the throw comes before the map is touched, so no empty entry is left for
    // updateActors() to stumble over.
    if (const auto known = actors_.find(deviceKey); known != actors_.end()) return *known->second;
    CameraDriver *driver = service_.driverFor(deviceKey);
    if (!driver)
        throw CameraError("CONNECT_FAILED", ErrorKind::protocol, "open", false, "找不到这台相机",
                          "相机连接失败: " + deviceKey);
    auto &actor = actors_[deviceKey] = std::make_unique<CameraCommandActor>(deviceKey, *driver, leases_);
    actor->setListed(findCamera(service_.devices(), deviceKey));
    connect(actor.get(), &CameraCommandActor::stateChanged, this, [this, deviceKey](LinkState state) {
        // Looked up at each change, since the device object may be made later than the actor.
        if (const auto device = devices_.find(deviceKey); device != devices_.end()) device->second->setState(state);
        emit statusChanged();
    });
    return *actor;
}

void CameraHub::updateActors() {
    for (const auto &[deviceKey, actor] : actors_)
        actor->setListed(findCamera(service_.devices(), deviceKey));
}

CameraHub::Status CameraHub::status() const {
    const auto actor = actors_.find(lastUsed_);
    if (actor == actors_.end()) return {};
    return {lastUsed_, actor->second->lastError(), actor->second->state()};
}

void CameraHub::setLastUsed(const QString &deviceKey) {
    if (deviceKey == lastUsed_) return;
    lastUsed_ = deviceKey;
    emit statusChanged();
}

QCoro::Task<CameraCommandActor *> CameraHub::connectedActor(QString deviceKey) {
    CameraCommandActor *actor = &actorFor(deviceKey);
    // Comes after actorFor(), so an unknown key throws and leaves the last used camera as it was,
    // and before the connecting, so status() already shows this attempt.
    setLastUsed(deviceKey);
    auto connection = actor->ensureConnected();
    co_await connection;
    co_return std::move(actor);
}

QCoro::Task<> CameraHub::connectCamera(QString deviceKey) {
    auto connection = connectedActor(deviceKey);
    co_await connection;
    auto choosing = chooseForGuests(deviceKey);
    try {
        co_await choosing;
    } catch (const std::exception &error) {
        // Only a failed saving ends here, and the camera stays connected. A failed connection has
        // left the method before, with its own error.
        throw Problem("相机已连接，但这个选择没有保存", "CHOICE_NOT_SAVED", QString::fromUtf8(error.what()));
    }
}

QCoro::Task<> CameraHub::chooseForGuests(QString deviceKey) {
    const CameraDescriptor *listed = findCamera(service_.devices(), deviceKey);
    if (!listed) co_return;
    // Takes a copy of the descriptor, because the list that `listed` points into may be replaced
    // before the edit is run.
    auto remembering = config_.change([camera = *listed](CameraConfig &config) {
        config.cameraName = camera.name;
        config.cameraId = camera.id;
        config.cameraBody = camera.body;
    });
    co_await remembering;
}

QCoro::Task<> CameraHub::stopPreview(QString deviceKey) {
    service_.endPreview(deviceKey);
    CameraDriver *driver = service_.driverFor(deviceKey);
    if (!driver) co_return;
    auto stop = driver->stopLiveView(deviceKey);
    co_await stop;
}

QCoro::Task<> CameraHub::warmUp(QString deviceKey) {
    auto connection = connectedActor(deviceKey);
    CameraCommandActor *actor = co_await connection;
    auto warmUp = actor->prepareCapture();
    co_await warmUp;
}

QCoro::Task<> CameraHub::cancelWarmUp(QString deviceKey) {
    CameraDriver *driver = service_.driverFor(deviceKey);
    if (!driver) co_return;
    auto end = driver->cancelPrepare(deviceKey);
    co_await end;
}

QCoro::Task<QByteArray> CameraHub::capture(QString deviceKey, QString shotId) {
    const ShotWish wish{shotId, keepsCopyOnCard(deviceKey), config_.current().takingPhotoTurnOffLiveView};
    auto shot = shoot(deviceKey, wish);
    co_return co_await shot;
}

QCoro::Task<QByteArray> CameraHub::takeTestShot(QString deviceKey) {
    const CameraConfig &config = config_.current();
    // Asks for a copy on the card whenever the operator wants one, without keepsCopyOnCard(): this
    // shot is what finds out whether the card works, and the driver's answer arrives in
    // rememberCard().
    const ShotWish wish{newRequestId() + testShotEnding, config.saveToCard, config.takingPhotoTurnOffLiveView};
    auto shot = shoot(deviceKey, wish);
    co_return co_await shot;
}

QCoro::Task<QByteArray> CameraHub::shoot(QString deviceKey, ShotWish wish) {
    // May throw, and so stands before shotBegins(): a refused shot is never counted. From there on
    // the guard lowers the count again, also when connecting or capturing fails.
    beforeShot_();
    service_.shotBegins();
    const auto end = qScopeGuard([this] { service_.shotEnds(); });
    auto connection = connectedActor(deviceKey);
    CameraCommandActor *actor = co_await connection;
    auto shot = actor->capture(wish);
    co_return co_await shot;
}

QString CameraHub::bodyKey(const QString &deviceKey) const {
    const CameraDescriptor *listed = findCamera(service_.devices(), deviceKey);
    // Until the serial number is known the key stands in for it.
    return listed && !listed->body.isEmpty() ? listed->body : deviceKey;
}

bool CameraHub::keepsCopyOnCard(const QString &deviceKey) const {
    return config_.current().saveToCard && config_.current().cardBody == bodyKey(deviceKey);
}

void CameraHub::rememberCard(const QString &deviceKey, bool works) {
    const QString body = bodyKey(deviceKey);
    // Nothing to do if the store already agrees. With A stored, a failure of B gives false ==
    // false and leaves A alone; a failure of A goes on, tells cardRefused() and clears the entry;
    // a success of B puts B in A's place.
    if (works == (config_.current().cardBody == body)) return;
    if (!works) emit cardRefused();
    const auto edit = [body = works ? body : QString()](CameraConfig &config) { config.cardBody = body; };
    async::detach(this, config_.change(edit), [](const Problem &problem) {
        qWarning().noquote() << "[CameraConfig] 写 camera.cfg 失败:" << problem.logged();
    });
}
