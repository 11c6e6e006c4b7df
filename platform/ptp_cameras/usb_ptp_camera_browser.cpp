/*
 * Keeps a map from device path to camera in step with the USB bus and tells the listener of those
 * that have said their name. A camera enters through attach, from the scan in start or from a
 * later bus change, and is announced only once identified finds it still there; detach takes it
 * out again. The alive_ token is shared by all callbacks: stop drops it first, so late answers and
 * loops in progress notice that the browser has ended. Listeners may call stop from inside an
 * event, so the token is checked after each such call before members are touched.
 */
#include "platform/ptp_cameras/usb_ptp_camera_browser.h"

#include "platform/ptp_cameras/usb_ptp_camera.h"
#include "platform/usb_bus/usb_bus.h"

#include <QSocketNotifier>
#include <QThreadPool>
#include <QUuid>
#include <algorithm>

static QString uuidOf(const UsbDevice &device) {
    static constexpr QUuid cameras(0x6d1b5a52, 0x3c0e, 0x4b9c, 0x8f, 0x12, 0x5a, 0x7d, 0x90, 0x2e, 0x61, 0xc4);
    // Without a serial number the port stands in, so such a camera gets another UUID when it is
    // plugged in elsewhere, while one with a serial number keeps its UUID on any port.
    const std::string &place = device.serial.empty() ? device.port : device.serial;
    const QString identity = QString("%1:%2:%3").arg(device.vendorId).arg(device.productId).arg(place.c_str());
    return QUuid::createUuidV5(cameras, identity).toString(QUuid::WithoutBraces).toUpper();
}

static PtpCameraIdentity identityOf(const UsbDevice &device) {
    return {device.vendorId, device.productId, QString::fromStdString(device.serial),
            QString::fromStdString(device.port)};
}

// Most cameras of this maker call themselves "Canon Digital Camera".
static QString nameOf(const UsbDevice &device) {
    return QString::fromStdString(device.model.empty() ? device.name : "Canon " + device.model);
}

// A camera's end waits for its last transfer, which the GUI thread must not do.
static void endInWorker(UsbPtpCamera *camera) {
    QThreadPool::globalInstance()->start([camera] { delete camera; });
}

UsbPtpCameraBrowser::UsbPtpCameraBrowser() = default;
UsbPtpCameraBrowser::~UsbPtpCameraBrowser() = default;

void UsbPtpCameraBrowser::start(Events events) {
    events_ = std::move(events);
    enumerated_ = false;
    // A new token for each start, so callbacks that still hold one from before a stop stay dead
    // after a restart.
    alive_ = std::make_shared<bool>(true);
    try {
        bus_ = std::make_unique<UsbBus>();
    } catch (const std::exception &error) {
        qWarning("[ptp_cameras] %s", error.what());
        return;
    }
    notifier_ = std::make_unique<QSocketNotifier>(bus_->fileDescriptor(), QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, notifier_.get(), [this] { readChanges(); });
    for (const UsbDevice &device : bus_->devices())
        attach(device);
    // With no camera attached this reports at once; otherwise the last camera to be identified or
    // unplugged brings the report.
    reportEnumerated();
}

void UsbPtpCameraBrowser::stop() {
    alive_.reset();
    notifier_.reset();
    bus_.reset();
    attached_.clear();
}

std::vector<PtpCamera> UsbPtpCameraBrowser::devices() const {
    std::vector<PtpCamera> cameras;
    for (const auto &[path, attached] : attached_)
        if (attached.identified) cameras.push_back(attached.camera);
    return cameras;
}

bool UsbPtpCameraBrowser::isIdentifying() const {
    return std::ranges::any_of(attached_, [](const auto &entry) { return !entry.second.identified; });
}

void UsbPtpCameraBrowser::readChanges() {
    // A listener may stop the browser.
    const std::weak_ptr<bool> alive = alive_;
    // Checked before each read, since stop also destroys bus_.
    while (!alive.expired()) {
        const auto change = bus_->nextChange();
        if (!change) return;
        change->attached ? attach(change->device) : detach(change->device.path);
    }
}

void UsbPtpCameraBrowser::attach(const UsbDevice &device) {
    // Other makers' cameras belong to the application's own drivers, and asking their names here would disturb these.
    constexpr uint16_t canon = 0x04A9;
    if (device.vendorId != canon || attached_.contains(device.path)) return;
    const auto claim = [bus = device.busNumber, address = device.deviceAddress] {
        return std::make_unique<PtpUsbPipe>(bus, address);
    };
    const std::shared_ptr<UsbPtpCamera> camera(new UsbPtpCamera(uuidOf(device), identityOf(device), claim),
                                               endInWorker);
    // Entered before it is asked for its name, because identified ignores a path that isn't in the
    // map.
    attached_.emplace(device.path, Attached{camera});
    camera->identify(nameOf(device),
                     [this, alive = std::weak_ptr(alive_), path = device.path, camera = std::weak_ptr(camera)] {
                         const auto known = camera.lock();
                         if (!alive.expired() && known) identified(path, known);
                     });
}

void UsbPtpCameraBrowser::identified(const std::string &path, const std::shared_ptr<UsbPtpCamera> &camera) {
    const auto entry = attached_.find(path);
    // Another camera may have taken this path since the question was asked, so the path alone
    // doesn't prove that the answer belongs to this entry.
    if (entry == attached_.end() || entry->second.camera != camera) return;
    entry->second.identified = true;
    const std::weak_ptr<bool> alive = alive_;
    events_.added(camera);
    if (!alive.expired()) reportEnumerated();
}

void UsbPtpCameraBrowser::detach(const std::string &path) {
    // Taken out before the listener hears of it, so devices() no longer lists it, while the
    // extracted node keeps the camera alive until the end of this method.
    const auto gone = attached_.extract(path);
    if (!gone) return;
    gone.mapped().camera->leaveBus();
    const std::weak_ptr<bool> alive = alive_;
    // A camera without a name was never announced, so its leaving isn't either.
    if (gone.mapped().identified) events_.leftBus(gone.mapped().camera);
    if (!alive.expired()) reportEnumerated();
}

void UsbPtpCameraBrowser::reportEnumerated() {
    // Reported once per start; cameras plugged in later don't repeat it.
    if (enumerated_ || isIdentifying()) return;
    enumerated_ = true;
    events_.enumerated();
}
