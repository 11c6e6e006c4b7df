#include "cameras/camera_service.h"

#include <QDebug>

// The list of cameras, and what the runner tells. The operations are in camera_service_operations.cpp.

using namespace camera;
using namespace std::chrono_literals;

static void note(const QString &line) { qInfo().noquote() << "[CameraService]" << line; }
static void noteProblem(const Problem &problem) { note(problem.logged()); }

CameraService::CameraService(Channels &channels, CameraDriverRegistry &registry, QString photoFolder,
                             std::function<bool()> isRetouching)
    : channels_(channels), registry_(registry), photoFolder_(std::move(photoFolder)),
      isRetouching_(std::move(isRetouching)) {}

void CameraService::initialise() {
    if (std::exchange(initialised_, true)) return;
    channels_.cameraEvents.listen([this](const QVariant &event) { onEvent(event.toMap()); });
    connect(this, &QObject::destroyed, [&events = channels_.cameraEvents] { events.cancel(); });
    async::detach(this, readState(), noteProblem);
    connect(&registry_, &CameraDriverRegistry::driverAdded, this, &CameraService::watchDriver);
    for (CameraDriver *driver : registry_.drivers())
        watchDriver(driver);
}

void CameraService::watchDriver(CameraDriver *driver) {
    connect(driver, &CameraDriver::devicesChanged, this, [this, driver](const CameraList &cameras) {
        ++news_[driver];
        applyDriverList(driver, cameras);
    });
    async::detach(this, refreshDriver(driver), noteProblem);
}

void CameraService::applyDriverList(CameraDriver *driver, const CameraList &cameras) {
    const QStringList before = idsOf(fromDrivers_);
    std::erase_if(fromDrivers_, [&](const auto &camera) { return registry_.driverFor(camera.id) == driver; });
    fromDrivers_.insert(fromDrivers_.end(), cameras.begin(), cameras.end());
    publish();
    for (const auto &camera : cameras)
        if (const auto preview = previews_.find(camera.id); preview != previews_.end() && !before.contains(camera.id))
            preview->second->cameraIsBack();
}

QCoro::Task<> CameraService::refreshDriver(CameraDriver *driver) {
    const int news = news_[driver];
    try {
        auto listing = registry_.listDriver(driver);
        const CameraList cameras = co_await listing;
        if (news == news_[driver]) applyDriverList(driver, cameras);
    } catch (const std::exception &error) {
        note("⚠️ " + driver->id() + " listDevices 失败: " + QString::fromUtf8(error.what()));
    }
}

void CameraService::publish() {
    const CameraList before = std::exchange(merged_, mergeDevices(fromDrivers_, fromRunner_));
    const QStringList ids = idsOf(merged_);
    cache_.setListed(ids);
    if (ids == idsOf(before)) return;
    note(QString("📷 设备列表更新: %1 台 (%2)").arg(merged_.size()).arg(ids.join(", ")));
    emit devicesChanged(merged_);
}

QCoro::Task<CameraList> CameraService::listDevices() {
    countCompatCall("listDevices");
    initialise();
    auto list = listing_.run([this] { return listNow(); });
    co_return co_await list;
}

// Looking for cameras is no reason to forget that one of them is showing its picture or taking a photo.
static bool isQuiet(ServiceStage stage) {
    return stage == ServiceStage::idle || stage == ServiceStage::stopped || stage == ServiceStage::error ||
           stage == ServiceStage::discovering;
}

QCoro::Task<CameraList> CameraService::listNow() {
    if (isQuiet(stage_)) setStage(ServiceStage::discovering);
    std::vector<async::Shared<void>> drivers;
    for (CameraDriver *driver : registry_.drivers())
        drivers.emplace_back(refreshDriver(driver));
    std::optional<CameraEventError> problem;
    try {
        auto call = channels_.cameraMethods.call("listDevices");
        const QVariantList entries = (co_await call).toList();
        fromRunner_.clear();
        for (const QVariant &entry : entries) {
            const QVariantMap fields = entry.toMap();
            if (fields.isEmpty()) continue;
            CameraDescriptor camera;
            camera.id = fields.value("deviceId").toString();
            camera.name = fields.value("name", "USB Camera").toString();
            camera.model = fields.value("modelID").toString();
            camera.manufacturer = fields.value("manufacturer", "Unknown").toString();
            camera.uniqueId = fields.value("uniqueID").toString();
            camera.transport = Transport::native;
            fromRunner_.push_back(camera);
        }
    } catch (const ChannelError &error) {
        const QString message = QString::fromUtf8(error.what());
        note("listDevices 失败: " + message);
        problem = CameraEventError{"LIST_FAILED", message.isEmpty() ? "设备发现失败" : message, "discovery"};
    } catch (const NotImplemented &) { // a runner without webcams
        fromRunner_.clear();
    }
    for (const auto &driver : drivers) {
        QFuture<void> listed = driver.future();
        co_await listed;
    }
    publish();
    if (problem) {
        setStage(ServiceStage::error, problem);
        co_return CameraList();
    }
    if (stage_ == ServiceStage::discovering) setStage(ServiceStage::idle);
    co_return CameraList(merged_);
}

QCoro::Task<> CameraService::forceRefreshAllCameras() {
    auto refresh = refreshing_.run([this] { return forceRefreshNow(); });
    co_await refresh;
}

QCoro::Task<> CameraService::forceRefreshNow() {
    countCompatCall("forceRefreshAllCameras");
    note("🔄 forceRefreshAllCameras → 驱动级 teardown + 重枚举");
    std::vector<std::pair<QString, async::Shared<CameraList>>> searches;
    for (CameraDriver *driver : registry_.drivers())
        searches.emplace_back(driver->id(), async::Shared<CameraList>(registry_.listDriver(driver, true)));
    for (const auto &[driver, search] : searches) {
        QFuture<CameraList> found = search.future();
        try {
            co_await found;
        } catch (const std::exception &error) {
            note("⚠️ 驱动 " + driver + " 重刷失败: " + QString::fromUtf8(error.what()));
        }
    }
    auto list = listDevices();
    co_await list;
    note("🔄 重刷完成");
}

QCoro::Task<> CameraService::readState() {
    try {
        auto call = channels_.cameraMethods.call("getCameraState");
        const QVariantMap state = (co_await call).toMap();
        if (!state.isEmpty()) setStage(stageNamed(state.value("state").toString()));
    } catch (const NotImplemented &) {
    } catch (const std::exception &error) {
        note("getCameraState 失败: " + QString::fromUtf8(error.what()));
    }
}

static CameraEventError errorOf(const QVariantMap &fields) {
    const CameraEventError unknown;
    return {fields.value("errorCode", unknown.code).toString(), fields.value("message", unknown.message).toString(),
            fields.value("stage", unknown.stage).toString()};
}

void CameraService::onEvent(const QVariantMap &event) {
    const QString name = event.value("event").toString();
    const QString deviceId = event.value("deviceId").toString();
    if (name == "deviceConnected" && !deviceId.isEmpty()) { // plugging one in tells only its hardware id
        current_.emplace();
        current_->id = deviceId;
        current_->name = event.value("deviceName").toString();
        current_->transport = Transport::native;
        current_->status = Availability::connected;
    } else if (name == "deviceDisconnected") {
        if (!deviceId.isEmpty()) cache_.drop(deviceId);
        current_.reset();
        setStage(ServiceStage::stopped);
    } else if (name == "previewStarted" || name == "previewStopped") {
        const bool running = name == "previewStarted";
        setStage(running ? ServiceStage::previewRunning : ServiceStage::stopped);
        emit previewChanged(running);
    } else if (name == "captureStarted") {
        setStage(ServiceStage::capturing);
    } else if (name == "captureCompleted") {
        setStage(ServiceStage::previewRunning);
    } else if (name == "captureFailed" || name == "error") {
        setStage(name == "error" ? ServiceStage::error : ServiceStage::previewRunning, errorOf(event));
    } else if (name == "stateChanged") {
        if (event.contains("error")) lastError_ = errorOf(event.value("error").toMap());
        setStage(stageNamed(event.value("state").toString()));
    }
}

void CameraService::setStage(ServiceStage stage, const std::optional<CameraEventError> &error) {
    if (stage == stage_ && !error) return;
    stage_ = stage;
    if (error) lastError_ = error;
    emit stageChanged(stage);
}

void CameraService::countCompatCall(const QString &operation) {
    const int count = ++compatCalls_[operation];
    if (count % 20 == 1)
        note(QString("[stat] 兼容层调用 %1 ×%2（新代码请走 CameraManager）").arg(operation).arg(count));
}

bool CameraService::isCameraWarm() const {
    if (current_ && stage_ == ServiceStage::previewRunning) return true;
    return std::any_of(fromDrivers_.begin(), fromDrivers_.end(),
                       [this](const auto &camera) { return cache_.isFresh(camera.id); });
}

DriverPreview &CameraService::previewSession(const QString &deviceKey, CameraDriver &driver) {
    auto &preview = previews_[deviceKey];
    if (!preview) {
        preview = std::make_unique<DriverPreview>(deviceKey, driver, cache_,
                                                  [this] { return isShooting() || isRetouching_(); });
        if (liveRetouch_) preview->setRetouch(*liveRetouch_);
    }
    return *preview;
}

void CameraService::endPreview(const QString &deviceKey) {
    if (const auto preview = previews_.find(deviceKey); preview != previews_.end()) preview->second->stop();
}

void CameraService::suspendPreviewDecoding() {
    for (const auto &[key, preview] : previews_)
        preview->suspend();
}

void CameraService::resumePreviewDecoding() {
    for (const auto &[key, preview] : previews_)
        preview->resume();
}
