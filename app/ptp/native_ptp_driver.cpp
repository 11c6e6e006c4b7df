#include "ptp/native_ptp_driver.h"

#include "base/worker.h"
#include "cameras/core/camera_op_log.h"
#include "ptp/icc_ptp_driver.h"
#include "ptp/libusb_transport.h"
#include "ptp/ptp_settings.h"

#include <QCoreApplication>
#include <QDebug>

using namespace std::chrono_literals;

namespace {

constexpr uint16_t canon = 0x04A9;

void noteProblem(const Problem &problem) { qInfo().noquote() << "[NativePtpDriver]" << problem.logged(); }

std::unique_ptr<PtpTransport> claim(const PtpPorts &ports, const UsbDevice &device) {
    QString problem;
    const char *code = PtpProblem::silent;
    try {
        return std::make_unique<LibusbTransport>(ports.open(device));
    } catch (const PtpCameraTaken &taken) {
        problem = QString::fromUtf8(taken.what());
        code = "CAMERA_TAKEN";
    } catch (const std::runtime_error &error) {
        problem = QString::fromUtf8(error.what());
    }
    throw Problem(problem, code);
}

struct Identity {
    std::optional<PtpDeviceInfo> info; // nothing: it could not be asked now
    QString problem;
};
Identity askWhatItIs(const PtpPorts &ports, const UsbDevice &device) {
    try {
        return {PtpSession::ask(*claim(ports, device), {}), {}};
    } catch (const Problem &problem) {
        return {{}, problem.logged()};
    }
}

// Makers write their name differently, and not all of them into the model's.
QString nameOf(const PtpDeviceInfo &info) {
    const QString model = QString::fromStdString(info.model).trimmed();
    const QString maker = QString::fromStdString(info.manufacturer).section(' ', 0, 0);
    return model.startsWith(maker, Qt::CaseInsensitive) ? model : maker + ' ' + model;
}

constexpr const char *unknownMaker = "PTP"; // until the camera tells
bool hasToldWhatItIs(const std::optional<CameraDescriptor> &camera) {
    return camera && camera->manufacturer != unknownMaker;
}

CameraProperty asCameraProperty(const PtpPropDesc &told) {
    CameraProperty property{.current = qint64(told.current)};
    if (told.isWritable) property.options.assign(told.values.begin(), told.values.end());
    return property;
}

} // namespace

NativePtpDriver::NativePtpDriver(PtpPorts &ports, IsEos isEos) : ports_(ports), isEos_(std::move(isEos)) {
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { attached_.clear(); }); // nobody asks them any more
}

// What is there.

void NativePtpDriver::start() {
    ports_.watch([this] { lookAtPorts(); });
    lookAtPorts();
}

void NativePtpDriver::lookAtPorts() {
    const CameraList before = cameras();
    std::set<std::string> there;
    for (const UsbDevice &device : ports_.cameras()) {
        there.insert(device.path);
        // The same port may have another address, when a camera was pulled for a moment only.
        const auto known = attached_.find(device.path);
        if (known != attached_.end() && known->second.device == device) continue;
        if (known != attached_.end() && known->second.camera) lose(known->second.camera->id);
        attached_[device.path] = {.device = device};
        async::detach(this, identify(device), noteProblem);
    }
    for (const auto &[path, gone] : std::map(attached_)) {
        if (there.contains(path)) continue;
        attached_.erase(path);
        if (gone.camera) lose(gone.camera->id);
    }
    if (cameras() != before) emit devicesChanged(cameras());
    if (attached_.empty()) emit obstacleFound({});
}

// Asked until it answers: another program may have the camera, or the system is still giving out the right to open it.
QCoro::Task<> NativePtpDriver::identify(UsbDevice device) {
    const QPointer self = this;
    const auto isThere = [self, device] {
        if (!self) return false;
        const auto known = self->attached_.find(device.path);
        return known != self->attached_.end() && known->second.device == device &&
               !hasToldWhatItIs(known->second.camera); // whoever connected it has heard it, too
    };
    auto asking = isOurs(device);
    if (!co_await asking) co_return;
    QString problem; // another program may have it for days
    for (int attempt = 1; isThere(); ++attempt) {
        const bool isInUse = isUsing(keyOf(device)) || isConnecting();
        if (!isInUse) {
            auto question = async::inOwnThread([&ports = ports_, device] { return askWhatItIs(ports, device); });
            const auto [info, reason] = co_await question;
            if (!isThere()) co_return;
            if (std::exchange(problem, reason) != reason && !reason.isEmpty()) note(reason);
            constexpr int patience = 5;
            if (info || attempt == patience)
                list(device, info); // then by its USB name: who chooses it reads the reason
            if (info) co_return;
        }
        const auto moment = attempt < 5 ? 300ms : 1000ms;
        co_await QCoro::sleepFor(moment);
    }
}

QCoro::Task<bool> NativePtpDriver::isOurs(UsbDevice device) {
    if (device.vendorId != canon || ports_.areScripted()) co_return true;
    const QPointer self = this;
    while (self && attached_.contains(device.path)) {
        auto question = isEos_(QString::fromStdString(device.port));
        const std::optional<bool> isEos = co_await question;
        if (isEos) co_return !*isEos;
        const auto moment = 250ms;
        co_await QCoro::sleepFor(moment);
    }
    co_return false;
}

QString NativePtpDriver::keyOf(const UsbDevice &device) const {
    const std::string &place = device.serial.empty() ? device.port : device.serial;
    QString key =
        QString("native_ptp:%1:%2:%3").arg(device.vendorId).arg(device.productId).arg(QString::fromStdString(place));
    for (const auto &[path, other] : attached_) // some models have the same serial number in every body
        if (path != device.path && other.camera && other.camera->id == key)
            key += ':' + QString::fromStdString(device.port);
    return key;
}

void NativePtpDriver::list(const UsbDevice &device, const std::optional<PtpDeviceInfo> &info) {
    Attached &attached = attached_[device.path];
    const CameraList before = cameras();
    if (info) {
        const QString obstacle = obstacleToShooting(*info);
        emit obstacleFound(obstacle);
        if (!obstacle.isEmpty()) {
            note(obstacle);
            attached.camera.reset();
            if (cameras() != before) emit devicesChanged(cameras());
            return;
        }
    }
    const QString usbName = QString::fromStdString(device.name.empty() ? "USB 相机" : device.name);
    CameraDescriptor camera{.id = attached.camera ? attached.camera->id : keyOf(device)};
    camera.name = (info ? nameOf(*info) : usbName) + (ports_.areScripted() ? " 模拟" : "");
    camera.model = info ? QString::fromStdString(info->model) : usbName;
    camera.manufacturer = info ? QString::fromStdString(info->manufacturer) : unknownMaker;
    const std::string &serial = info && !info->serial.empty() ? info->serial : device.serial;
    camera.body = bodyOf(camera.manufacturer, QString::fromStdString(serial), QString::fromStdString(device.port));
    attached.camera = camera;
    if (cameras() != before) emit devicesChanged(cameras());
}

CameraList NativePtpDriver::cameras() const {
    CameraList list;
    for (const auto &[path, attached] : attached_)
        if (attached.camera) list.push_back(*attached.camera);
    return list;
}

QCoro::Task<CameraList> NativePtpDriver::listDevices() { co_return cameras(); }

QCoro::Task<CameraList> NativePtpDriver::discover() {
    lookAtPorts();
    co_return cameras();
}

const NativePtpDriver::Attached *NativePtpDriver::find(const QString &deviceKey) const {
    for (const auto &[path, attached] : attached_)
        if (attached.camera && attached.camera->id == deviceKey) return &attached;
    return nullptr;
}

// Working with one.

NativePtpWorker::Connect NativePtpDriver::roadTo(const QString &deviceKey) {
    const Attached *const attached = find(deviceKey);
    if (!attached) throw Problem("相机已断开，请检查数据线", PtpProblem::silent, deviceKey);
    return [&ports = ports_, device = attached->device] { return claim(ports, device); };
}

// A camera that was listed by its USB name only.
void NativePtpDriver::learn(const QString &deviceKey, const PtpDeviceInfo &info) {
    const Attached *const known = find(deviceKey);
    if (known && !hasToldWhatItIs(known->camera)) list(UsbDevice(known->device), info);
}

// Settings.

BrandParamAccess *NativePtpDriver::brandParams() {
    for (const auto &[path, attached] : attached_)
        if (attached.device.vendorId == canon) return nullptr;
    return this;
}

QCoro::Task<QList<BrandParam>> NativePtpDriver::parameters(QString deviceKey) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const auto read = [](NativePtpWorker &worker) {
        QList<BrandParam> params;
        for (const PtpSetting &setting : PtpSetting::of(brandOf(worker.info()))) {
            try {
                params << setting.describe(worker.property(setting.code));
            } catch (const Problem &problem) {
                if (problem.code() != PtpProblem::refused) throw; // else this body doesn't have it
            }
        }
        return params;
    };
    auto reading = ask("parameters", read);
    co_return co_await reading;
}

QCoro::Task<BrandParam> NativePtpDriver::setParameter(QString deviceKey, QString name, qint64 value) {
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const auto write = [name, value](NativePtpWorker &worker) {
        for (const PtpSetting &setting : PtpSetting::of(brandOf(worker.info()))) {
            if (setting.name != name) continue;
            worker.setProperty(setting.code, value);
            return setting.describe(worker.property(setting.code));
        }
        throw Problem("相机未提供此参数", PtpProblem::refused, name);
    };
    auto writing = ask("setParameter", write);
    co_return co_await writing;
}

bool NativePtpDriver::hasParamAccess(const QString &deviceKey) const {
    const Attached *const attached = find(deviceKey);
    return attached && attached->device.vendorId == canon;
}

QCoro::Task<CameraProperty> NativePtpDriver::getProperty(QString deviceKey, quint32 code) {
    const auto canonCode = IccPtpDriver::toEosPropertyCode(code);
    if (!canonCode || !hasParamAccess(deviceKey)) co_return CameraProperty();
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const auto read = [number = uint16_t(*canonCode)](NativePtpWorker &worker) { return worker.property(number); };
    auto reading = ask("getProperty", read);
    co_return asCameraProperty(co_await reading);
}

QCoro::Task<> NativePtpDriver::setProperty(QString deviceKey, quint32 code, qint64 value) {
    const auto canonCode = IccPtpDriver::toEosPropertyCode(code);
    if (!canonCode || !hasParamAccess(deviceKey)) {
        auto refusal = CameraDriver::setProperty(deviceKey, code, value);
        co_await refusal;
    }
    auto connection = connectCamera(deviceKey);
    co_await connection;
    const auto write = [number = uint16_t(*canonCode), value](NativePtpWorker &worker) {
        worker.setProperty(number, value);
        return worker.property(number).current == uint64_t(value);
    };
    auto writing = ask("setProperty", write);
    if (!co_await writing)
        throw CameraError(notApplied, camera::ErrorKind::protocol, "setProperty", false,
                          "相机未应用写入，请在相机上检查该参数");
}
