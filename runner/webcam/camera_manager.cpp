/*
 * Runs one camera at a time and reports on it in two ways: as a state kept in state_, whose
 * changes are passed on, and as events sent through happened(). connectCamera() opens the device
 * and starts the session; preview and photos then depend on the device id it leaves. connection_
 * counts up whenever the device is dropped, so a coroutine that resumes after a wait can tell that
 * its device is no longer the current one.
 */
#include "runner/webcam/camera_manager.h"

#include <QDebug>

namespace runner {

static void note(const QString &line) { qInfo().noquote() << "📷 [CameraManager]" << line; }
static void noteProblem(const Problem &problem) { note(problem.logged()); }

CameraManager::CameraManager(CaptureDevices &devices, const QString &saveFolder)
    : devices_(devices), photos_(saveFolder) {
    connect(&state_, &CameraStateStore::changed, this,
            [this](const QVariantMap &change) { emit happened("stateChanged", change); });
    connect(&devices_, &CaptureDevices::attached, this, [this](const QString &uniqueId) {
        emit happened("deviceConnected", {{"uniqueID", uniqueId}});
    });
    connect(&devices_, &CaptureDevices::detached, this, &CameraManager::onDetached);
}

QVariantList CameraManager::listDevices() {
    QVariantList entries;
    // The ids are positions in this list, so a new listing can give camera_0 to another device;
    // uniqueIdOf() goes by the latest one.
    listed_.clear();
    for (const CaptureDevice &device : devices_.cameras()) {
        entries << QVariantMap{{"deviceId", QString("camera_%1").arg(listed_.size())},
                               {"uniqueID", device.uniqueId},
                               {"name", device.name},
                               {"modelID", device.modelId},
                               {"manufacturer", device.manufacturer},
                               {"isExternal", true}};
        listed_ << device.uniqueId;
    }
    note(QString("listDevices() → 发现 %1 个设备").arg(entries.size()));
    return entries;
}

QString CameraManager::uniqueIdOf(const QString &deviceId) {
    if (listed_.isEmpty()) listDevices();
    bool isNumber = false;
    // Both camera_1 and a plain 1 give index 1. A number past the end gives an empty id, as does
    // text that is no number.
    const int index = QString(deviceId).remove("camera_").toInt(&isNumber);
    return isNumber && index >= 0 ? listed_.value(index) : QString();
}

bool CameraManager::requestPermission() {
    const bool granted = devices_.permission() == CaptureDevices::Authorized;
    note(granted ? "权限已授予" : "⚠️ 权限被拒绝/受限");
    if (!granted) state_.setState(CameraState::permissionDenied);
    return granted;
}

// The id is taken by value because the coroutine still needs it after the wait, when a caller's
// string may be gone.
QCoro::Task<> CameraManager::connectCamera(QString deviceId) {
    note("connectCamera(deviceId: " + deviceId + ")");
    state_.setState(CameraState::connecting);
    if (!requestPermission()) {
        const CameraError error = CameraError::permissionDenied();
        state_.setState(CameraState::permissionDenied, error.info);
        throw CameraError(error);
    }
    forgetDevice();
    // Read after forgetDevice() has counted up, so that only a later drop, as by
    // disconnectCamera() or another connectCamera(), makes the two differ.
    const int connection = connection_;
    std::optional<CameraErrorInfo> problem;
    try {
        use(uniqueIdOf(deviceId));
    } catch (const std::exception &) {
        problem = CameraError::noDevice().info;
    }
    if (!problem) {
        auto starting = session_.start();
        try {
            co_await starting;
            if (connection != connection_) problem = {"CONNECT_FAILED", "设备已断开", "connect", true, deviceId};
        } catch (const std::exception &error) {
            problem = {"CONNECT_FAILED", QString::fromUtf8(error.what()), "connect", true, deviceId};
        }
    }
    if (problem) {
        // If the number has moved on, what the session holds now is no longer this call's and must
        // stay.
        if (connection == connection_) forgetDevice();
        note("❌ 连接异常: " + problem->message);
        state_.setState(CameraState::error, problem);
        throw CameraError(*problem);
    }
    // Set only now, so startPreview() and capturePhoto() refuse until the connection stands.
    deviceId_ = deviceId;
    deviceName_ = session_.feed()->device().name;
    state_.setState(CameraState::idle);
    state_.setConnectedDevice(deviceId_, deviceName_);
    note("✅ 连接完成，设备: " + deviceName_);
    emit happened("deviceConnected", device());
}

void CameraManager::use(const QString &uniqueId) {
    const auto feed = devices_.open(uniqueId);
    session_.use(feed);
    connect(feed.get(), &CameraFeed::pictureArrived, this, &CameraManager::pictureChanged);
    connect(feed.get(), &CameraFeed::interrupted, this, [this] {
        emit happened("error", CameraErrorInfo{"SESSION_INTERRUPTED", "相机 session 被中断", "runtime"}.toMap());
    });
}

void CameraManager::forgetDevice() {
    ++connection_;
    // Someone else may still hold the feed, such as a photo being taken, and its signals must no
    // longer arrive here.
    if (const auto feed = session_.feed()) feed->disconnect(this);
    session_.use(nullptr);
    deviceId_.clear();
    deviceName_.clear();
    state_.clearConnectedDevice();
}

void CameraManager::report(const CameraErrorInfo &error) {
    state_.setState(CameraState::error, error);
    emit happened("error", error.toMap());
}

void CameraManager::startPreview() {
    if (deviceId_.isEmpty()) return report(CameraError::noDevice().info);
    state_.setState(CameraState::previewStarting);
    // The caller doesn't wait for the preview; a failure comes back through report() instead.
    async::detach(this, showPreview(), [this](const Problem &problem) {
        report({"PREVIEW_START_FAILED", problem.logged(), "preview", true, deviceId_});
    });
}

QCoro::Task<> CameraManager::showPreview() {
    const int connection = connection_;
    auto starting = session_.start();
    co_await starting;
    // Both checks are needed: stopPreview() stops the session but leaves connection_ as it is,
    // while a dropped device changes the number.
    if (connection != connection_ || !session_.isRunning()) co_return; // stopped meanwhile
    state_.setState(CameraState::previewRunning);
    emit happened("previewStarted", device());
}

void CameraManager::runSession() { async::detach(this, session_.start(), noteProblem); }

void CameraManager::stopPreview() {
    session_.stop();
    state_.setState(CameraState::stopped);
    emit happened("previewStopped", {});
}

QCoro::Task<QVariantMap> CameraManager::capturePhoto() {
    if (deviceId_.isEmpty() || !session_.isRunning()) {
        const CameraError error = deviceId_.isEmpty() ? CameraError::noDevice() : CameraError::sessionNotReady();
        state_.setState(CameraState::error, error.info);
        throw CameraError(error);
    }
    state_.setState(CameraState::capturePreparing);
    state_.setState(CameraState::capturing);
    emit happened("captureStarted", device());
    auto shot = photos_.capturePhoto(session_.feed(), deviceId_, deviceName_);
    try {
        QVariantMap result = co_await shot;
        state_.setState(CameraState::saving);
        state_.setState(CameraState::previewRunning);
        emit happened("captureCompleted", result);
        co_return std::move(result);
    } catch (const CameraError &error) {
        // A failed photo doesn't end the preview, so the state returns to it and carries the error
        // along. Listeners learn of the failure by the event, the caller by the exception.
        state_.setState(CameraState::previewRunning, error.info);
        emit happened("captureFailed", error.info.toMap());
        throw;
    }
}

void CameraManager::disconnectCamera() {
    forgetDevice();
    state_.setState(CameraState::stopped);
    emit happened("deviceDisconnected", {});
    note("✅ disconnectCamera 完成");
}

void CameraManager::onDetached(const QString &uniqueId) {
    const auto feed = session_.feed();
    // The removal of another camera is ignored, and so is one that comes before connectCamera()
    // has set deviceId_.
    if (!feed || feed->device().uniqueId != uniqueId || deviceId_.isEmpty()) return;
    // Read before forgetDevice() clears the id and name, which the message and the event still
    // need.
    const QVariantMap lost = device();
    forgetDevice();
    state_.setState(CameraState::stopped,
                    CameraErrorInfo{"DEVICE_DISCONNECTED", "设备 " + lost["deviceName"].toString() + " 已断开",
                                    "runtime", true, lost["deviceId"].toString()});
    emit happened("deviceDisconnected", lost);
}

} // namespace runner
