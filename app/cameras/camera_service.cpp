/*
 * Keeps the merged list of all drivers' cameras, the preview sessions and the folder for photos
 * that belong to no event. A driver's cameras arrive by its own signal or as the answer to ask();
 * both end in setList(), which stores them for that driver, and publish() merges the lists and
 * tells of a change. Previews are made on first request and kept by camera key, so that they can
 * go on when their camera is back.
 */
#include "cameras/camera_service.h"

#include "base/files.h"
#include "base/worker.h"
#include "cameras/merge_devices.h"

#include <QDebug>
#include <QDir>

static void note(const QString &line) { qInfo().noquote() << "[CameraService]" << line; }

CameraService::CameraService(CameraDriverRegistry &registry, QString photoFolder, std::function<bool()> isRetouching)
    : registry_(registry), photoFolder_(std::move(photoFolder)), isRetouching_(std::move(isRetouching)) {
    connect(&registry_, &CameraDriverRegistry::driverAdded, this, &CameraService::watchDriver);
    for (CameraDriver *driver : registry_.drivers())
        watchDriver(driver);
}

void CameraService::watchDriver(CameraDriver *driver) {
    connect(driver, &CameraDriver::devicesChanged, this, [this, driver](const CameraList &cameras) {
        ++news_[driver];
        setList(driver, cameras);
    });
    async::detach(this, ask(driver), [](const Problem &) {}); // never fails
}

QCoro::Task<> CameraService::ask(CameraDriver *driver, bool force) {
    // Remembers how often the driver has spoken by itself. If the count is 3 here and 4 when the
    // answer comes, the answer is older than the driver's own news and is dropped.
    const int news = news_[driver];
    try {
        auto listing = registry_.listDriver(driver, force);
        const CameraList cameras = co_await listing;
        if (news == news_[driver]) setList(driver, cameras);
    } catch (const std::exception &error) {
        note("⚠️ " + driver->id() + " listDevices 失败: " + QString::fromUtf8(error.what()));
    }
}

QCoro::Task<> CameraService::askAll(bool force) {
    std::vector<async::Shared<void>> answers;
    // All drivers are asked before the first answer is awaited, so the whole takes as long as the
    // slowest one and not the sum of them.
    for (CameraDriver *driver : registry_.drivers())
        answers.emplace_back(ask(driver, force));
    for (const auto &answer : answers) {
        QFuture<void> listed = answer.future();
        co_await listed;
    }
}

void CameraService::setList(CameraDriver *driver, const CameraList &cameras) {
    const QStringList now = idsOf(cameras), before = idsOf(std::exchange(lists_[driver], cameras));
    publish(); // whoever hears of it may have the driver's own list replaced
    // Only a camera that was missing from this driver's last list counts as back; one that was
    // there all along keeps its preview undisturbed.
    for (const QString &id : now)
        if (const auto preview = previews_.find(id); preview != previews_.end() && !before.contains(id))
            preview->second->cameraIsBack();
}

void CameraService::publish() {
    std::vector<CameraList> lists;
    for (CameraDriver *driver : registry_.drivers())
        lists.push_back(lists_[driver]);
    const CameraList before = std::exchange(merged_, mergeDevices(lists));
    // Equal lists end here, which spares the listeners a signal without news. A change in a
    // descriptor alone is still told, but only changed ids are logged.
    if (merged_ == before) return;
    const QStringList ids = idsOf(merged_);
    cache_.setListed(ids);
    if (ids != idsOf(before)) note(QString("📷 设备列表更新: %1 台 (%2)").arg(ids.size()).arg(ids.join(", ")));
    emit devicesChanged(merged_);
}

QCoro::Task<CameraList> CameraService::listDevices() {
    auto list = listing_.run([this] { return askAll(false); });
    co_await list;
    co_return CameraList(merged_);
}

QCoro::Task<> CameraService::forceRefreshAllCameras() {
    note("🔄 forceRefreshAllCameras → 驱动级 teardown + 重枚举");
    auto refresh = refreshing_.run([this] { return askAll(true); });
    co_await refresh;
    note("🔄 重刷完成");
}

DriverPreview &CameraService::previewSession(const QString &deviceKey, CameraDriver &driver) {
    auto &preview = previews_[deviceKey];
    if (!preview) {
        preview = std::make_unique<DriverPreview>(deviceKey, driver, cache_,
                                                  [this] { return isShooting() || isRetouching_(); });
        // Given only when the session is made, so a later setLiveRetouch() does not reach sessions
        // that exist.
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

QCoro::Task<QString> CameraService::saveToLocal(QByteArray photo) {
    // Names stay unique and rising even if two photos come in one millisecond or the clock is set
    // back: at 1000 with 1000 used last, the name is 1001.
    lastPhotoName_ = std::max(QDateTime::currentMSecsSinceEpoch(), lastPhotoName_ + 1);
    auto writing = async::inWorker([photo, folder = photoFolder_, name = lastPhotoName_] {
        if (!QDir().mkpath(folder)) throw Problem("无法创建文件夹 " + folder);
        QString path;
        // The empty path lets the first round run; after that the number rises until no such file
        // exists.
        for (qint64 number = name; path.isEmpty() || QFileInfo::exists(path); ++number)
            path = folder + QString("/capture_%1.jpg").arg(number);
        replaceFile(path, photo);
        return path;
    });
    co_return co_await writing;
}
