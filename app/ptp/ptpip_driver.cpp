#include "ptp/ptpip_driver.h"

#include <QCoroSignal>
#include <QSysInfo>
#include <algorithm>

using namespace std::chrono_literals;

// The same for as long as this system is installed.
static PtpIpGuest thisBooth() {
    const QByteArray machine = QSysInfo::machineUniqueId();
    return {QUuid::createUuidV5(QUuid("{6f0d0f63-58f5-4f0c-9c38-5f2b8f1f6a51}"),
                                machine.isEmpty() ? QSysInfo::machineHostName().toUtf8() : machine),
            "Snap Kiosk"};
}

PtpIpDriver::PtpIpDriver() : guest_(thisBooth()) {
    connect(&search_, &MdnsCameraSearch::found, this, &PtpIpDriver::meet);
    connect(&search_, &MdnsCameraSearch::ended, this, &PtpIpDriver::endSearch);
    connect(&searching_, &QTimer::timeout, this, [this] {
        if (!search_.isRunning()) search_.start();
    });
}

void PtpIpDriver::start() {
    search_.start();
    searching_.start(5s);
}

QCoro::Task<CameraList> PtpIpDriver::discover() {
    if (!search_.isRunning()) search_.start();
    auto ending = qCoro(&search_, &MdnsCameraSearch::ended);
    co_await ending;
    co_return cameras();
}

void PtpIpDriver::meet(const MdnsCameraAnswer &answer) {
    const CameraList before = cameras();
    const auto known = std::ranges::find_if(known_, [&](const Known &one) { return one.place.name == answer.name; });
    if (known != known_.end()) {
        known->place = answer;
        known->missed = 0;
        return;
    }
    CameraDescriptor camera;
    camera.id = QString("ptpip:%1:%2").arg(answer.address.toString()).arg(answer.port);
    camera.name = camera.model = answer.name;
    camera.manufacturer = cameraMakerOf(answer.name);
    camera.transport = camera::Transport::wifi;
    std::erase_if(known_, [&](const Known &one) { return one.camera.id == camera.id; }); // it has a new name
    known_.push_back({camera, answer});
    emit devicesChanged(cameras());
}

// Questions and answers may get lost, and a camera that is at work may have no time for them.
void PtpIpDriver::endSearch() {
    constexpr int patience = 2;
    const auto gone =
        std::erase_if(known_, [this](Known &one) { return ++one.missed > patience && !isUsing(one.camera.id); });
    if (gone > 0) emit devicesChanged(cameras());
}

CameraList PtpIpDriver::cameras() const {
    CameraList list;
    for (const Known &one : known_)
        list.push_back(one.camera);
    return list;
}

void PtpIpDriver::learnBody(const QString &deviceKey, const QString &body) {
    for (Known &one : known_) {
        if (one.camera.id != deviceKey || one.camera.body == body) continue;
        one.camera.body = body;
        emit devicesChanged(cameras());
    }
}

NativePtpWorker::Connect PtpIpDriver::roadTo(const QString &deviceKey) {
    const auto known = std::ranges::find_if(known_, [&](const Known &one) { return one.camera.id == deviceKey; });
    if (known == known_.end()) throw Problem("相机未连接", PtpProblem::silent, deviceKey);
    return [this, deviceKey, place = known->place, expected = known->camera.body, guest = guest_] {
        auto transport = std::make_unique<PtpIpTransport>(place.address, place.port, guest);
        const PtpDeviceInfo info = PtpSession::ask(*transport, {});
        const QString body = bodyOf(QString::fromStdString(info.manufacturer), QString::fromStdString(info.serial), {});
        if (!expected.isEmpty() && body != expected)
            throw Problem("网络上的这台相机不是原来的那一台", "OTHER_CAMERA", expected + " / " + body);
        QMetaObject::invokeMethod(this, [this, deviceKey, body] { learnBody(deviceKey, body); });
        return transport;
    };
}
