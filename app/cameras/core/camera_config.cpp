/*
 * Reads and writes the camera settings as JSON, and picks the camera for a session by them.
 * eachField() ties each key to its member and serves both directions, so toJson() and
 * cameraConfigFromJson() can't drift apart. The store reads the file through load(), and change()
 * waits for that before it edits a copy, writes it out and makes it current. pickSessionCamera()
 * works on the list and the settings it is given, and changes neither.
 */
#include "cameras/core/camera_config.h"

#include "base/files.h"
#include "base/json.h"
#include "base/stored_record.h"
#include "base/worker.h"
#include "cameras/core/network_cameras.h"

#include <QDebug>
#include <QDir>
#include <QFileInfo>
#include <algorithm>

namespace {

// One place for the file's keys, in the order in which they are written.
template <class Config, class Visit>
void eachField(Config &config, Visit visit) {
    // A new member of CameraConfig needs a line here too; without one it is neither written nor
    // read, and is lost at a restart.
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
    visit("CameraId", config.cameraId);
    visit("CameraBody", config.cameraBody);
    visit("CardBody", config.cardBody);
}

// Qt's JSON documents hold an array or an object, not a bare value. So the value is put into a
// list and the brackets are cut off: "[true]" has 6 characters, and the 4 from the second on are
// "true".
QByteArray jsonOf(const QJsonValue &value) {
    const QByteArray list = json::compact(QJsonArray{value});
    return list.mid(1, list.size() - 2);
}

} // namespace

// By hand, since QJsonObject would sort the keys.
QByteArray toJson(const CameraConfig &config) {
    QByteArrayList entries;
    eachField(config, [&](const char *key, const auto &value) {
        // The key goes in unescaped, so the names in eachField() must do without quotes and
        // backslashes.
        entries += '"' + QByteArray(key) + "\":" + jsonOf(QJsonValue(value));
    });
    return '{' + entries.join(',') + '}';
}

std::optional<CameraConfig> cameraConfigFromJson(const QByteArray &json) {
    const auto object = json::parseObject(json);
    if (!object) return {};
    CameraConfig config;
    try {
        eachField(config, RecordReader(*object));
    } catch (const Problem &) {
        return {};
    }
    return config;
}

// The one that the operator has chosen, else one with the name of the last. Its id tells more than its body where
// several share a serial number; the body is the same at another port and on another road.
static const CameraDescriptor *findWanted(const CameraList &cameras, const CameraConfig &config) {
    const auto isNamed = [&](const CameraDescriptor &camera, Qt::CaseSensitivity strictness) {
        return camera.name.compare(config.cameraName, strictness) == 0;
    };
    // From the strongest sign to the weakest. An empty body is no sign, or else cameras without
    // one would match settings without one.
    const std::function<bool(const CameraDescriptor &)> signs[] = {
        [&](const auto &camera) { return camera.id == config.cameraId; },
        [&](const auto &camera) { return !camera.body.isEmpty() && camera.body == config.cameraBody; },
        [&](const auto &camera) { return isNamed(camera, Qt::CaseSensitive); },
        [&](const auto &camera) { return isNamed(camera, Qt::CaseInsensitive); },
    };
    // The signs are the outer loop, so a camera with the right id wins even if one with the right
    // name stands before it in the list.
    for (const auto &sign : signs)
        for (const CameraDescriptor &camera : cameras)
            if (sign(camera) && mayServe(camera, config)) return &camera;
    return nullptr;
}

const CameraDescriptor *pickSessionCamera(const CameraList &cameras, const QString &preferredId,
                                          const CameraConfig &config) {
    // An asked camera is final: if it isn't found, no other one takes its place.
    if (!preferredId.isEmpty()) return findCamera(cameras, preferredId);
    // The first prefix with a camera in the list decides, even if the chosen camera is of a later
    // kind.
    for (const char *prefix : {"canon_daemon:", "canon:", "iccptp:"}) {
        CameraList ofKind;
        std::ranges::copy_if(cameras, std::back_inserter(ofKind),
                             [&](const auto &camera) { return camera.id.startsWith(QLatin1String(prefix)); });
        if (ofKind.empty()) continue;
        const CameraDescriptor *wanted = findWanted(ofKind, config);
        // ofKind is a local copy and `wanted` points into it, so the camera is looked up again in
        // the caller's list.
        return findCamera(cameras, wanted ? wanted->id : ofKind.front().id);
    }
    const CameraDescriptor *wanted = findWanted(cameras, config);
    // If the last camera was "A" and only "B" is there, the result is null; any camera will do
    // only while no name is stored.
    return wanted || !config.cameraName.isEmpty() ? wanted : anyCamera(cameras);
}

QCoro::Task<CameraConfig> CameraConfigStore::load() {
    auto loading = loading_.run([this] { return read(); });
    co_await loading;
    CameraConfig copy = current_; // QCoro would move the member out
    co_return copy;
}

QCoro::Task<> CameraConfigStore::read() {
    // Both are found out in one go in the worker, since they lead to different ends: a missing
    // file leaves the defaults, an unreadable one is moved away.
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
        emit changed();
        qInfo().noquote() << "[CameraConfig] 已加载 camera.cfg：cameraName=" + current_.cameraName + " (" + path_ + ")";
        co_return;
    }
    auto moving = async::inWorker([path] { return setFileAside(path); });
    const QString aside = co_await moving;
    qWarning().noquote() << "[CameraConfig] 加载 camera.cfg 失败: 内容无法读取，已保留为" << aside;
}

QCoro::Task<> CameraConfigStore::change(std::function<void(CameraConfig &)> edit) {
    // Without this the edit could start from the defaults, and writing it would replace the
    // settings in the file.
    co_await load();
    // Each change starts from a copy of current_. If two overlapped, the later one would write
    // back the old values of the earlier.
    auto changing = changes_.run([this, edit] { return changeNow(edit); });
    co_await changing;
}

QCoro::Task<> CameraConfigStore::changeNow(std::function<void(CameraConfig &)> edit) {
    CameraConfig next = current_;
    edit(next);
    // An edit without effect costs no write, except when there is no file yet: then the defaults
    // are written too.
    if (next == current_ && QFileInfo::exists(path_)) co_return;
    QDir().mkpath(QFileInfo(path_).path());
    auto written = writer_.write(path_, toJson(next));
    co_await written;
    // Must stay behind the awaited write: an exception there leaves the function before current_
    // is touched or anybody is told.
    current_ = next;
    emit changed();
}
