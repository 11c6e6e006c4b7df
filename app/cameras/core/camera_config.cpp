#include "cameras/core/camera_config.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"

#include <QDebug>
#include <QDir>
#include <QFileInfo>
#include <algorithm>
#include <array>

namespace {

// One place for the file's keys, in the order in which they are written.
template <class Config, class Visit>
void eachField(Config &config, Visit visit) {
    visit("ConfigNo", config.configNo);
    visit("CameraName", config.cameraName);
    visit("AutoISO", config.autoIso);
    visit("PhotoRotation", config.photoRotation);
    visit("EvAfMode", config.evAfMode);
    visit("CapISO", config.capIso);
    visit("PreviewMirrored", config.previewMirrored);
    visit("SaveToCard", config.saveToCard);
    visit("PhotoSavePath", config.photoSavePath);
    visit("TakingPhotoTurnOffLiveView", config.takingPhotoTurnOffLiveView);
    visit("UseActorSession", config.useActorSession);
}

bool read(const QJsonValue &value, qint64 &field) {
    const double number = value.toDouble();
    if (!value.isDouble() || std::abs(number) > 9e15) return false;
    field = qint64(number);
    return true;
}
bool read(const QJsonValue &value, bool &field) {
    field = value.toBool();
    return value.isBool();
}
bool read(const QJsonValue &value, QString &field) {
    field = value.toString();
    return value.isString();
}

QByteArray jsonOf(const QJsonValue &value) {
    const QByteArray list = json::compact(QJsonArray{value});
    return list.mid(1, list.size() - 2);
}

} // namespace

// By hand, since QJsonObject would sort the keys.
QByteArray toJson(const CameraConfig &config) {
    QByteArrayList entries;
    eachField(config, [&](const char *key, const auto &value) {
        entries += '"' + QByteArray(key) + "\":" + jsonOf(QJsonValue(value));
    });
    return '{' + entries.join(',') + '}';
}

std::optional<CameraConfig> cameraConfigFromJson(const QByteArray &json) {
    const auto object = json::parseObject(json);
    if (!object) return {};
    CameraConfig config;
    bool sound = true;
    eachField(config, [&](const char *key, auto &field) {
        const QJsonValue value = object->value(QLatin1String(key));
        if (!value.isUndefined() && !value.isNull()) sound = read(value, field) && sound;
    });
    return sound ? std::optional(config) : std::nullopt;
}

const CameraDescriptor *pickSessionCamera(const CameraList &cameras, const QString &preferredId,
                                          const QString &cameraName) {
    const auto first = [&](auto matches) -> const CameraDescriptor * {
        const auto found = std::find_if(cameras.begin(), cameras.end(), matches);
        return found == cameras.end() ? nullptr : &*found;
    };
    if (!preferredId.isEmpty()) return first([&](const auto &camera) { return camera.id == preferredId; });
    for (const char *prefix : {"canon_daemon:", "canon:", "iccptp:"})
        if (const auto *found = first([&](const auto &camera) { return camera.id.startsWith(QLatin1String(prefix)); }))
            return found;
    if (cameraName.isEmpty()) return cameras.empty() ? nullptr : &cameras.front();
    if (const auto *found = first([&](const auto &camera) { return camera.name == cameraName; })) return found;
    return first([&](const auto &camera) { return camera.name.toLower() == cameraName.toLower(); });
}

QCoro::Task<CameraConfig> CameraConfigStore::load() {
    auto loading = loading_.run([this] { return read(); });
    co_await loading;
    CameraConfig copy = current_; // QCoro would move the member out
    co_return copy;
}

QCoro::Task<> CameraConfigStore::read() {
    struct Content {
        bool there;
        QByteArray bytes;
    };
    const QString path = path_;
    auto reading = async::inWorker([path] { return Content{QFileInfo::exists(path), readFile(path)}; });
    const Content content = co_await reading;
    if (!content.there) {
        qInfo().noquote() << "[CameraConfig] camera.cfg 不存在，使用默认值 (" + path_ + ")";
        co_return;
    }
    if (const auto config = cameraConfigFromJson(content.bytes)) {
        current_ = *config;
        qInfo().noquote() << "[CameraConfig] 已加载 camera.cfg：cameraName=" + current_.cameraName + " (" + path_ + ")";
        co_return;
    }
    auto moving = async::inWorker([path] { return setFileAside(path); });
    const QString aside = co_await moving;
    qWarning().noquote() << "[CameraConfig] 加载 camera.cfg 失败: 内容无法读取，已保留为" << aside;
}

QCoro::Task<> CameraConfigStore::change(std::function<void(CameraConfig &)> edit) {
    co_await load();
    const CameraConfig before = current_;
    edit(current_);
    if (current_ == before && QFileInfo::exists(path_)) co_return;
    try {
        QDir().mkpath(QFileInfo(path_).path());
        auto written = writer_.write(path_, toJson(current_));
        co_await written;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CameraConfig] 写 camera.cfg 失败:" << error.what();
    }
}
