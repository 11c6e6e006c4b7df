/*
 * Keeps track of the PTP cameras at the USB ports and finds out what each one is, so that it can
 * be listed and connected to. lookAtPorts() compares the ports with `attached_`, and starts an
 * identify() for each new device; that asks it in a thread of its own and hands the answer to
 * list(), which makes the entry visible to others. All of them share `attached_`, which may change
 * whenever a coroutine waits. So after a wait they look again whether the driver and the device
 * are still there.
 */
#include "ptp/native_ptp_driver.h"

#include "base/worker.h"
#include "ptp/libusb_transport.h"

#include <QCoreApplication>
#include <QDebug>

using namespace std::chrono_literals;

namespace {

constexpr uint16_t canon = 0x04A9;

void noteProblem(const Problem &problem) { qInfo().noquote() << "[NativePtpDriver]" << problem.logged(); }

// Turns the transport's errors into a Problem, the only kind that askWhatItIs() catches. A camera
// in another program's hands gets a code of its own, so that it isn't mistaken for a silent one
// and reset.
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

// It may have another address then, and is found anew.
void reset(const PtpPorts &ports, const UsbDevice &device) {
    try {
        ports.open(device)->reset();
        qInfo("[NativePtpDriver] a silent camera was reset");
    } catch (const std::runtime_error &error) {
        qInfo("[NativePtpDriver] a silent camera can't be reset: %s", error.what());
    }
}

struct Identity {
    std::optional<PtpDeviceInfo> info; // nothing: it could not be asked now
    QString problem;
};
// Runs outside the driver's thread, so it works with the ports and its own copy of the device, and
// doesn't touch `attached_`.
Identity askWhatItIs(const PtpPorts &ports, const UsbDevice &device, bool mayReset) {
    Identity told;
    std::unique_ptr<PtpTransport> camera;
    try {
        camera = claim(ports, device);
        told.info = PtpSession::ask(*camera, {});
    } catch (const Problem &problem) {
        told.problem = problem.logged();
        // `camera` is empty if claiming failed. Only a camera that was opened and then kept silent
        // is reset, not one that could not be opened at all.
        mayReset = mayReset && camera && problem.code() == PtpProblem::silent;
    }
    // This lets go of the transport, it doesn't reset the camera: reset() below has to open the
    // same device again.
    camera.reset();
    if (!told.info && mayReset) reset(ports, device);
    return told;
}

// Makers write their name differently, and not all of them into the model's.
QString nameOf(const PtpDeviceInfo &info) {
    // Maker "Acme Corporation" and model "X1" give "Acme X1"; the model "ACME X1" stays as it is.
    // With an empty maker the model stands alone.
    const QString model = QString::fromStdString(info.model).trimmed();
    const QString maker = QString::fromStdString(info.manufacturer).section(' ', 0, 0);
    return model.startsWith(maker, Qt::CaseInsensitive) ? model : maker + ' ' + model;
}

constexpr const char *unknownMaker = "PTP"; // until the camera tells
// False for a camera that isn't listed as well as for one listed by its USB name only: both are
// still to be asked.
bool hasToldWhatItIs(const std::optional<CameraDescriptor> &camera) {
    return camera && camera->manufacturer != unknownMaker;
}

} // namespace

NativePtpDriver::NativePtpDriver(PtpPorts &ports, IsEos isEos) : ports_(ports), isEos_(std::move(isEos)) {
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { attached_.clear(); }); // nobody asks them any more
}

// What is there.

void NativePtpDriver::start() {
    // Watching begins before the first look, so that a camera plugged in between the two isn't
    // missed.
    ports_.watch([this] { lookAtPorts(); });
    lookAtPorts();
}

void NativePtpDriver::lookAtPorts() {
    // Compared at the end, so that one look tells of a change once at most, and not at all if the
    // list came out the same.
    const CameraList before = cameras();
    std::set<std::string> there;
    for (const UsbDevice &device : ports_.cameras()) {
        there.insert(device.path);
        // The same port may have another address, when a camera was pulled for a moment only.
        const auto known = attached_.find(device.path);
        // Its identify() is running or done already; a second one would ask the same camera at the
        // same time.
        if (known != attached_.end() && known->second.device == device) continue;
        if (known != attached_.end() && known->second.camera) lose(known->second.camera->id);
        // The new entry has no camera yet. An identify() still running for the old device sees
        // that the device differs, and ends.
        attached_[device.path] = {.device = device};
        async::detach(this, identify(device), noteProblem);
    }
    // Goes through a copy, because entries are erased on the way.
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
    // To be asked after each wait, before any member is used: `self` is empty once the driver is
    // gone. It is false, too, if another device has come to the same path.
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
        // A question now would get in the way of the session that is running or being opened. The
        // attempt counts nevertheless.
        const bool isInUse = isUsing(keyOf(device)) || isConnecting();
        if (!isInUse) {
            const bool isFirst = attempt == 1; // a camera that a reset doesn't help would only be disturbed by more
            auto question =
                async::inOwnThread([&ports = ports_, device, isFirst] { return askWhatItIs(ports, device, isFirst); });
            const auto [info, reason] = co_await question;
            if (!isThere()) co_return;
            // The same reason is noted once, not at every attempt; a new one is noted again.
            if (std::exchange(problem, reason) != reason && !reason.isEmpty()) note(reason);
            // The first four attempts are followed by 300 ms each, so a camera that doesn't answer
            // is listed after about 1.2 s and the time the questions took. The asking goes on
            // behind that, once a second, until it tells its real name.
            constexpr int patience = 5;
            if (info || attempt == patience)
                list(device, info); // then by its USB name: who chooses it reads the reason
            if (info) co_return;
        }
        const auto moment = attempt < 5 ? 300ms : 1000ms;
        co_await QCoro::sleepFor(moment);
    }
}

// Cameras of other vendors, and scripted ones, are accepted at once. For the rest `isEos_` is
// asked every 250 ms until it knows; a camera that is pulled meanwhile counts as not ours.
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
    // The ids are written in decimal: vendor 0x04A9 appears as 1193. Of two bodies with the same
    // serial the one listed second gets its port appended, so that find() can tell them apart.
    QString key =
        QString("native_ptp:%1:%2:%3").arg(device.vendorId).arg(device.productId).arg(QString::fromStdString(place));
    for (const auto &[path, other] : attached_) // some models have the same serial number in every body
        if (path != device.path && other.camera && other.camera->id == key)
            key += ':' + QString::fromStdString(device.port);
    return key;
}

void NativePtpDriver::list(const UsbDevice &device, const std::optional<PtpDeviceInfo> &info) {
    // The entry must exist, or this would create one for a camera that has gone. Both callers have
    // just looked it up.
    Attached &attached = attached_[device.path];
    const CameraList before = cameras();
    if (info) {
        const QString obstacle = obstacleToShooting(*info);
        // Sent even when empty, which takes back an obstacle told of before.
        emit obstacleFound(obstacle);
        if (!obstacle.isEmpty()) {
            note(obstacle);
            // It may have been listed by its USB name already, and leaves the list again.
            attached.camera.reset();
            if (cameras() != before) emit devicesChanged(cameras());
            return;
        }
    }
    const QString usbName = QString::fromStdString(device.name.empty() ? "USB 相机" : device.name);
    // An id once given stays: whoever chose the camera while only its USB name was known still
    // finds it by the same key.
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
    // A camera first seen here may still be missing from the answer; devicesChanged tells of it
    // once it is identified.
    lookAtPorts();
    co_return cameras();
}

// The pointer holds only as long as the entry does, so it must not be kept across a wait:
// lookAtPorts() may erase it.
const NativePtpDriver::Attached *NativePtpDriver::find(const QString &deviceKey) const {
    for (const auto &[path, attached] : attached_)
        if (attached.camera && attached.camera->id == deviceKey) return &attached;
    return nullptr;
}

// Working with one.

NativePtpWorker::Connect NativePtpDriver::roadTo(const QString &deviceKey) {
    const Attached *const attached = find(deviceKey);
    if (!attached) throw Problem("相机已断开，请检查数据线", PtpProblem::silent, deviceKey);
    // The device is copied, as the worker calls this later, when the entry may be gone. Whether
    // the camera is attached is checked before, by the throw above.
    return [&ports = ports_, device = attached->device](const std::stop_token &) { return claim(ports, device); };
}

// After a failure, when the camera has been left.
QCoro::Task<> NativePtpDriver::rebuild(QString deviceKey) {
    auto leaving = left();
    co_await leaving;
    // Looked up after the wait only: the camera may have been pulled or connected again in the
    // meantime.
    const Attached *const attached = find(deviceKey);
    if (!attached || isUsing(deviceKey)) co_return;
    auto question =
        async::inOwnThread([&ports = ports_, device = attached->device] { return askWhatItIs(ports, device, true); });
    // The answer isn't needed. What matters is the question itself, which resets the camera if it
    // keeps silent.
    co_await question;
}

bool NativePtpDriver::isCanon(const QString &deviceKey) const {
    const Attached *const attached = find(deviceKey);
    return attached && attached->device.vendorId == canon;
}

// A camera that was listed by its USB name only.
void NativePtpDriver::learn(const QString &deviceKey, const PtpDeviceInfo &info) {
    const Attached *const known = find(deviceKey);
    // Once list() has put in the maker that the camera told, the loop in identify() ends by
    // itself.
    if (known && !hasToldWhatItIs(known->camera)) list(UsbDevice(known->device), info);
}
