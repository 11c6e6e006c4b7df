/*
 * Keeps the list of cameras that answer on the network and opens the way to a chosen one. The
 * search reports each answer to meet() and its end to endSearch(), and a timer starts it again
 * when it isn't running. Cameras that fall silent stay in known_ but leave the list, so that they
 * are recognised when they return. roadTo() only prepares a function; that one connects later and
 * checks that the body is the expected one.
 */
#include "ptp/ptpip_driver.h"

#include <QCoroSignal>
#include <QSysInfo>
#include <algorithm>

using namespace std::chrono_literals;

// The same for as long as this system is installed.
static PtpIpGuest thisBooth() {
    const QByteArray machine = QSysInfo::machineUniqueId();
    // The UUID is computed from its input alone, so it needn't be stored. Where the system has no
    // machine id, it depends on the host name and changes with it.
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
    const auto isNamed = [&](const Known &one) { return one.place.name == answer.name; };
    const auto isAtItsPlace = [&](const Known &one) {
        return isNamed(one) && one.place.address == answer.address && one.place.port == answer.port;
    };
    // The exact place goes first, because two bodies can share a name after tellStranger(). By
    // name alone, the answer of one could overwrite the place of the other.
    auto known = std::ranges::find_if(known_, isAtItsPlace);
    if (known == known_.end()) known = std::ranges::find_if(known_, isNamed); // it has moved
    if (known == known_.end())
        return add(answer, QString("ptpip:%1:%2").arg(answer.address.toString()).arg(answer.port), {});
    known->place = answer;
    known->missed = 0;
    if (!std::exchange(known->isHere, true)) emit devicesChanged(cameras());
}

void PtpIpDriver::add(const MdnsCameraAnswer &answer, const QString &id, const QString &body) {
    std::erase_if(known_, [&](const Known &one) { // it has a new name
        return one.place.address == answer.address && one.place.port == answer.port;
    });
    constexpr size_t most = 32; // anybody on the network can name thousands, and every page would list them
    if (known_.size() >= most) {
        // When the list is full, an entry makes room only if it is away and its body was never
        // learned. If there is none, the newcomer is left out.
        const auto neverUsed = [](const Known &one) { return !one.isHere && one.camera.body.isEmpty(); };
        const auto forgotten = std::ranges::find_if(known_, neverUsed);
        if (forgotten == known_.end()) return;
        known_.erase(forgotten);
    }
    CameraDescriptor camera;
    camera.id = id;
    // A camera that moved keeps the id made from its first address. Another one that turns up
    // there gets the same id with ":2", then ":3".
    for (int number = 2; find(camera.id); ++number) // of one that has moved since
        camera.id = id + ':' + QString::number(number);
    camera.name = camera.model = answer.name;
    camera.manufacturer = cameraMakerOf(answer.name);
    camera.transport = camera::Transport::wifi;
    camera.body = body;
    known_.push_back({camera, answer});
    emit devicesChanged(cameras());
}

// Questions and answers may get lost, and a camera that is at work may have no time for them.
void PtpIpDriver::endSearch() {
    constexpr int patience = 2;
    const CameraList before = cameras();
    // With a patience of 2, the third search in a row without an answer takes a camera off the
    // list. One in use stays, but its misses are counted too, since the increment comes first.
    // meet() sets them back to 0.
    for (Known &one : known_)
        if (++one.missed > patience && !isUsing(one.camera.id)) one.isHere = false;
    if (cameras() != before) emit devicesChanged(cameras());
    constexpr int fiveMinutes = 100;
    // From 2 to 99 misses the next search follows at once; otherwise it waits for the timer.
    const auto maySoonBeBack = [](const Known &one) { return one.missed > 1 && one.missed < fiveMinutes; };
    if (std::ranges::any_of(known_, maySoonBeBack)) search_.start();
}

CameraList PtpIpDriver::cameras() const {
    CameraList list;
    for (const Known &one : known_)
        if (one.isHere) list.push_back(one.camera);
    return list;
}

// Finds cameras that are away too. The pointer holds only until known_ changes.
const PtpIpDriver::Known *PtpIpDriver::find(const QString &deviceKey) const {
    const auto found = std::ranges::find_if(known_, [&](const Known &one) { return one.camera.id == deviceKey; });
    return found == known_.end() ? nullptr : &*found;
}

bool PtpIpDriver::isCanon(const QString &deviceKey) const {
    const Known *const known = find(deviceKey);
    return known && known->camera.manufacturer.startsWith("canon", Qt::CaseInsensitive);
}

static QString bodyOf(const PtpDeviceInfo &info) {
    return bodyOf(QString::fromStdString(info.manufacturer), QString::fromStdString(info.serial), {});
}

void PtpIpDriver::learn(const QString &deviceKey, const PtpDeviceInfo &info) {
    const CameraList before = cameras();
    for (Known &one : known_) {
        if (one.camera.id != deviceKey) continue;
        one.camera.manufacturer = QString::fromStdString(info.manufacturer);
        one.camera.body = bodyOf(info);
    }
    if (cameras() != before) emit devicesChanged(cameras());
}

// Another body under the name of one that we know is a camera of its own, which somebody may choose. The one that we
// know is away.
void PtpIpDriver::tellStranger(const QString &deviceKey, const MdnsCameraAnswer &place, const QString &body) {
    for (Known &one : known_) {
        if (one.camera.id != deviceKey) continue;
        // add() erases whatever stands at the stranger's address. Without this the known body
        // would be lost, and with it the id under which it can come back.
        one.place.address.clear();
        one.isHere = false;
    }
    add(place, deviceKey + ':' + body.section(' ', -1), body);
}

NativePtpWorker::Connect PtpIpDriver::roadTo(const QString &deviceKey) {
    const Known *const known = find(deviceKey);
    if (!known || !known->isHere) throw Problem("相机未连接", PtpProblem::silent, deviceKey);
    const MdnsCameraAnswer &place = known->place;
    const QString chosen = chosenBody_ ? chosenBody_(place.name) : QString();
    // What the camera itself has told, kept by learn(), goes before the operator's earlier choice.
    // If both are empty, any body will do.
    const QString expected = known->camera.body.isEmpty() ? chosen : known->camera.body;
    // The function gets copies, because `known` points into known_, which may have changed by the
    // time it runs.
    return [this, deviceKey, place, expected, guest = guest_](const std::stop_token &stop) {
        auto transport = connectPtpIp(place.address, place.port, guest, stop);
        if (expected.isEmpty()) return transport;
        const QString body = bodyOf(PtpSession::ask(*transport, stop));
        if (body == expected) return transport;
        // Queued to the driver's own thread if this runs on another, so that known_ is changed
        // only there.
        QMetaObject::invokeMethod(this, [=, this] { tellStranger(deviceKey, place, body); });
        throw Problem("网络上的这台相机不是原来的那一台；要改用它，请重新选择相机", "OTHER_CAMERA",
                      expected + " / " + body);
    };
}
