#include "cameras/camera_hub.h"

using namespace camera;

CameraHub::CameraHub(CameraService &service, HostLease &leases, CameraConfigStore &config)
    : service_(service), leases_(leases), config_(config) {
    connect(&service_, &CameraService::devicesChanged, this, &CameraHub::devicesChanged);
    connect(&service_, &CameraService::stageChanged, this, &CameraHub::statusChanged);
}

CameraDevice *CameraHub::deviceFor(const CameraDescriptor &camera) {
    auto &device = devices_[camera.id];
    if (device)
        device->setStatus(camera.status);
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

CameraCommandActor &CameraHub::actorFor(const QString &deviceKey) {
    auto &actor = actors_[deviceKey];
    if (actor) return *actor;
    actor = std::make_unique<CameraCommandActor>(deviceKey, std::make_unique<ServiceCameraHost>(deviceKey, service_),
                                                 leases_);
    connect(actor.get(), &CameraCommandActor::stateChanged, this, [this, deviceKey](LinkState state) {
        if (const auto device = devices_.find(deviceKey); device != devices_.end()) device->second->setState(state);
        emit statusChanged();
    });
    return *actor;
}

bool CameraHub::usesActor(const QString &deviceKey) const {
    return service_.driverFor(deviceKey) || config_.current().useActorSession;
}

// The stages of the runner's own camera, as the operator reads them.
static LinkState linkStateOf(ServiceStage stage) {
    switch (stage) {
    case ServiceStage::idle:
        return LinkState::connected;
    case ServiceStage::stopped:
        return LinkState::connected;
    case ServiceStage::discovering:
        return LinkState::scanning;
    case ServiceStage::connecting:
    case ServiceStage::previewStarting:
        return LinkState::connecting;
    case ServiceStage::previewRunning:
        return LinkState::liveView;
    case ServiceStage::capturePreparing:
    case ServiceStage::capturing:
        return LinkState::capturing;
    case ServiceStage::saving:
        return LinkState::downloading;
    case ServiceStage::permissionDenied:
    case ServiceStage::error:
        break;
    }
    return LinkState::error;
}

CameraHub::Status CameraHub::status() const {
    if (const auto actor = actors_.find(lastUsed_); actor != actors_.end()) {
        const auto state = actor->second->state();
        return {lastUsed_, actor->second->lastError(), state, state == LinkState::liveView};
    }
    const ServiceStage stage = service_.stage();
    const bool failed = stage == ServiceStage::error || stage == ServiceStage::permissionDenied;
    const QString error = service_.lastError() ? service_.lastError()->message : QString();
    if (!service_.currentDevice()) return {{}, error, failed ? LinkState::error : LinkState::disconnected, false};
    return {service_.currentDevice()->id, error, linkStateOf(stage), stage == ServiceStage::previewRunning};
}

void CameraHub::setLastUsed(const QString &deviceKey) {
    if (deviceKey == lastUsed_) return;
    lastUsed_ = deviceKey;
    emit statusChanged();
}

QCoro::Task<CameraCommandActor *> CameraHub::connectedActor(QString deviceKey) {
    CameraCommandActor *actor = &actorFor(deviceKey);
    setLastUsed(deviceKey);
    auto connection = actor->ensureConnected();
    co_await connection;
    co_return std::move(actor);
}

QCoro::Task<> CameraHub::connectCamera(QString deviceKey) {
    auto connection = connectNow(deviceKey);
    co_await connection;
    const CameraList &cameras = service_.devices();
    const auto camera =
        std::find_if(cameras.begin(), cameras.end(), [&](const auto &listed) { return listed.id == deviceKey; });
    if (camera == cameras.end()) co_return;
    auto remembering = config_.change([name = camera->name](CameraConfig &config) { config.cameraName = name; });
    co_await remembering;
}

QCoro::Task<> CameraHub::connectNow(QString deviceKey) {
    if (usesActor(deviceKey)) {
        auto connection = connectedActor(deviceKey);
        co_await connection;
        co_return;
    }
    setLastUsed({});
    auto connection = service_.connectCamera(deviceKey);
    if (!co_await connection)
        throw CameraError("CONNECT_FAILED", ErrorKind::connectionLost, "open", true, "相机连接失败: " + deviceKey);
}

QCoro::Task<> CameraHub::startPreview(QString deviceKey) {
    if (usesActor(deviceKey)) {
        auto connection = connectedActor(deviceKey);
        CameraCommandActor *actor = co_await connection;
        auto start = actor->startPreview();
        co_await start;
        co_return;
    }
    auto start = service_.startPreview();
    if (!co_await start)
        throw CameraError("START_PREVIEW_FAILED", ErrorKind::unknown, "startPreview", true,
                          "预览启动失败: " + deviceKey);
}

QCoro::Task<> CameraHub::stopPreview(QString deviceKey) {
    auto stop = usesActor(deviceKey) ? actorFor(deviceKey).stopPreview() : service_.stopPreview();
    co_await stop;
}

QCoro::Task<> CameraHub::warmUp(QString deviceKey) {
    if (!usesActor(deviceKey)) co_return;
    auto connection = connectedActor(deviceKey);
    CameraCommandActor *actor = co_await connection;
    auto warmUp = actor->prepareCapture();
    co_await warmUp;
}

QCoro::Task<QByteArray> CameraHub::capture(QString deviceKey, QString triggerId) {
    if (usesActor(deviceKey)) {
        auto connection = connectedActor(deviceKey);
        CameraCommandActor *actor = co_await connection;
        auto shot = actor->capture(triggerId);
        co_return co_await shot;
    }
    auto shot = service_.takePicture(deviceKey, triggerId.isEmpty() ? newRequestId() : triggerId);
    co_return co_await shot;
}
