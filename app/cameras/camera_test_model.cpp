#include "cameras/camera_test_model.h"

#include "base/worker.h"
#include "pictures/photo_codec.h"

#include <QFileInfo>

using camera::LinkState;

CameraTestModel::CameraTestModel(LiveCameras &cameras)
    : cameras_(cameras), hub_(cameras.hub()), status_(hub_.status()) {
    connect(&hub_, &CameraHub::devicesChanged, this, &CameraTestModel::updateDevices);
    connect(&hub_, &CameraHub::statusChanged, this, &CameraTestModel::updateStatus);
    updateDevices();
    list(hub_.listDevices());
}

void CameraTestModel::write(const QString &message, bool isProblem) {
    const QString time = QTime::currentTime().toString("'['HH:mm:ss'] '");
    log_.prepend({time + (isProblem ? "[错误] " : "") + message, isProblem});
    if (log_.size() > 50) log_.removeLast();
    emit logChanged();
}

void CameraTestModel::clearLog() {
    log_.clear();
    emit logChanged();
}

QVariantList CameraTestModel::devices() const {
    QVariantList entries;
    for (const auto &camera : hub_.service().devices())
        entries << QVariantMap{{"id", camera.id}, {"name", camera.name}};
    return entries;
}

QString CameraTestModel::nameOf(const QString &id) const {
    for (const auto &camera : hub_.service().devices())
        if (camera.id == id) return camera.name;
    return id;
}

int CameraTestModel::selectedIndex() const { return int(idsOf(hub_.service().devices()).indexOf(selectedId_)); }

void CameraTestModel::select(const QString &id) {
    if (id == selectedId_) return;
    selectedId_ = id;
    emit devicesChanged();
}

void CameraTestModel::updateDevices() {
    const auto &cameras = hub_.service().devices();
    if (selectedId_.isEmpty() && !cameras.empty()) selectedId_ = cameras.front().id;
    emit devicesChanged();
    emit statusChanged();
}

void CameraTestModel::updateStatus() {
    const CameraHub::Status before = std::exchange(status_, hub_.status());
    if (before == status_) return;
    if (!status_.error.isEmpty() && status_.error != before.error) write(status_.error, true);
    emit statusChanged();
}

void CameraTestModel::setHasPicture(bool hasPicture) {
    if (std::exchange(hasPicture_, hasPicture) == hasPicture) return;
    write(hasPicture ? "预览已启动" : "预览已停止");
    emit statusChanged();
}

void CameraTestModel::showPictureOf(const QString &id) {
    pictureId_ = id;
    emit pictureIdChanged();
}

LinkState CameraTestModel::state() const {
    const bool isFree = status_.state == LinkState::connected || status_.state == LinkState::disconnected;
    return hasPicture_ && isFree ? LinkState::liveView : status_.state;
}

QString CameraTestModel::hint() const {
    switch (state()) {
    case LinkState::disconnected:
        return connecting_ ? "连接中..." : "未连接或预览已停止，点击「连接相机」开始";
    case LinkState::scanning:
        return "正在扫描相机...";
    case LinkState::connecting:
        return "连接中...";
    case LinkState::connected:
        return "已连接，点击「启动预览」";
    case LinkState::downloading:
        return "保存中...";
    case LinkState::disconnecting:
        return "正在断开...";
    case LinkState::error:
        return "错误: " + (status_.error.isEmpty() ? "未知" : status_.error);
    case LinkState::reconnecting:
        return "正在重连...";
    case LinkState::liveView:
    case LinkState::capturing:
        break;
    }
    return {};
}

bool CameraTestModel::canPreview() const {
    const LinkState busy[] = {LinkState::scanning, LinkState::connecting, LinkState::capturing, LinkState::downloading,
                              LinkState::reconnecting};
    return !connecting_ && std::find(std::begin(busy), std::end(busy), status_.state) == std::end(busy);
}

void CameraTestModel::start(QCoro::Task<> task, const QString &failure) {
    async::detach(this, std::move(task), [this, failure](const Problem &problem) {
        setConnecting(false);
        write(failure + ": " + problem.logged(), true);
    });
}

void CameraTestModel::setConnecting(bool connecting) {
    if (std::exchange(connecting_, connecting) != connecting) emit statusChanged();
}

QString CameraTestModel::targetId() {
    const QString id = currentId().isEmpty() ? selectedId_ : currentId();
    if (id.isEmpty()) write("请先选择设备");
    return id;
}

void CameraTestModel::refresh() { list(hub_.lookAnew()); }
void CameraTestModel::list(Listing listing) { start(await(std::move(listing), this), "刷新设备失败"); }

QCoro::Task<> CameraTestModel::await(Listing listing, QPointer<CameraTestModel> self) {
    const std::vector<CameraDevice *> devices = co_await listing;
    if (!self) co_return;
    for (auto device = devices.rbegin(); device != devices.rend(); ++device)
        self->write("  - " + (*device)->descriptor().name + " (" + (*device)->descriptor().id + ")");
    self->write(QString("发现 %1 个设备").arg(devices.size()));
}

void CameraTestModel::connectCamera() {
    if (selectedId_.isEmpty()) return write("请先选择设备");
    write("正在连接 " + selectedId_ + "...");
    if (pictureId_ != selectedId_) showPictureOf({});
    setConnecting(true);
    start(connectTo(&hub_, selectedId_, this), "连接失败");
}

QCoro::Task<> CameraTestModel::connectTo(CameraHub *hub, QString id, QPointer<CameraTestModel> self) {
    auto connection = hub->connectCamera(id);
    co_await connection;
    if (!self) co_return;
    self->write("连接成功: " + self->nameOf(id));
    self->setConnecting(false);
}

void CameraTestModel::startPreview() {
    const QString id = targetId();
    if (id.isEmpty()) return;
    write("启动预览...");
    start(previewOf(&hub_, id, this), "预览启动失败");
}

QCoro::Task<> CameraTestModel::previewOf(CameraHub *hub, QString id, QPointer<CameraTestModel> self) {
    auto connection = hub->connectedActor(id);
    co_await connection;
    if (!self) co_return;
    self->showPictureOf(id);
    self->write("预览启动中...");
}

void CameraTestModel::stopPreview() {
    const QString id = targetId();
    if (id.isEmpty()) return;
    write("停止预览...");
    showPictureOf({});
    start(hub_.stopPreview(id), "停止预览失败");
}

void CameraTestModel::capture() {
    const QString id = targetId();
    if (id.isEmpty()) return;
    write("触发拍照...");
    start(shoot(&hub_, id, this), "拍照失败");
}

QCoro::Task<> CameraTestModel::shoot(CameraHub *hub, QString id, QPointer<CameraTestModel> self) {
    QElapsedTimer elapsed;
    elapsed.start();
    auto shot = hub->takeTestShot(id);
    const QByteArray bytes = co_await shot;
    Photo photo;
    photo.ms = int(elapsed.elapsed());
    auto saving = hub->service().saveToLocal(bytes);
    photo.path = co_await saving;
    auto reading = async::inWorker([bytes] { return ::photoSize(bytes); });
    photo.size = co_await reading;
    if (!self) co_return;
    self->photo_ = photo;
    emit self->photoChanged();
    self->write(QString("拍照完成: %1 (%2x%3, %4 ms)")
                    .arg(photo.path)
                    .arg(photo.size.width())
                    .arg(photo.size.height())
                    .arg(photo.ms));
}

QUrl CameraTestModel::photoUrl() const {
    return QFileInfo::exists(photo_.path) ? QUrl::fromLocalFile(photo_.path) : QUrl();
}
