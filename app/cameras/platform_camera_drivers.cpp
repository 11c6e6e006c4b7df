/*
 * Registers the camera drivers in a fixed order and keeps their findings current. USB events from
 * the watcher lead to a new look at the makers' cameras, and an attached device also to one at the
 * tethered camera and the webcams. Where the watcher doesn't start, gives up later, or the cameras
 * are simulated, a timer asks the tethered driver instead. Looks run detached, so failures end in
 * the log or are dropped, and none reaches a caller.
 */
#include "cameras/platform_camera_drivers.h"

#include <QDebug>

using namespace std::chrono_literals;

static void note(const QString &line) { qInfo().noquote() << "[PlatformCameraDriverRegistry]" << line; }
static void noteProblem(const Problem &problem) { note(problem.logged()); }

// A simulated camera is no device of this machine.
static std::vector<UsbDevice> simulatedDevices() {
    std::vector<UsbDevice> devices;
    for (const SdkMaker &maker : SdkHostPackage::makers())
        devices.push_back({.path = "simulated",
                           .vendorId = maker.usbVendor,
                           .serial = "SIMULATED",
                           .port = "1-1",
                           .interfaceClasses = {6}});
    return devices;
}

// The order of the members in the class matters here: usb_ is built on claims_, and otherMakers_
// on usb_. The callback reads tethered_ whenever it is called, not just now.
PlatformCameraDrivers::PlatformCameraDrivers(Channels &channels, CaptureDevices &webcams, PtpPorts &usb,
                                             CameraDriverRegistry &registry)
    : registry_(registry), tethered_(channels.cameraMethods, channels.liveFrames), usb_(usb, claims_),
      otherMakers_(usb_, [this](QString usbPort) { return tethered_.isEos(usbPort); }), webcams_(webcams),
      watchesUsb_(!webcams.areSimulated()), watcher_(UsbWatcherClient::besideThisProgram()) {
    connect(&watcher_, &UsbWatcherClient::happened, this, &PlatformCameraDrivers::onUsbEvent);
    polling_.setInterval(500ms);
    // Failures are dropped, since this comes round every 500 ms and would fill the log.
    connect(&polling_, &QTimer::timeout, this,
            [this] { async::detach(this, discarded(tethered_.discover()), [](const Problem &) {}); });
    connect(&watcher_, &UsbWatcherClient::gaveUp, this, [this] {
        // Its last word may have been that there is no camera. The runner would believe that for ever.
        async::detach(this, lookAtOnce(), noteProblem);
        polling_.start();
    });
}

void PlatformCameraDrivers::start() {
    tethered_.startPolling();
    registry_.add(tethered_);
    addMakers(); // their own software goes first
    registry_.add(otherMakers_);
    otherMakers_.start();
    registry_.add(wifi_);
    registry_.add(network_);
    network_.start();
    registry_.add(webcams_);
    // A running watcher leaves the timer off; gaveUp starts it later if need be.
    if (watchesUsb_ && watcher_.start()) return note("✅ plug_watch 事件监听器已启动");
    note(watchesUsb_ ? "⚠️ plug_watch 启动失败，降级为轮询" : "模拟相机：不监听 USB，改为轮询");
    polling_.start();
}

void PlatformCameraDrivers::addMakers() {
    // Both branches become the same plain function pointer, and each driver calls it for itself
    // when it wants the devices.
    const auto devices = watchesUsb_ ? [] { return UsbBus().devices(); } : simulatedDevices;
    for (const SdkMaker &maker : SdkHostPackage::makers()) {
        const auto package = SdkHostPackage::locate(maker);
        if (!package) continue;
        SdkHostDriver &driver = *makers_.emplace_back(std::make_unique<SdkHostDriver>(*package, claims_, devices));
        connect(&driver, &SdkHostDriver::packageRefused, this, &PlatformCameraDrivers::packageRefused);
        if (watchesUsb_) usb_.add(driver); // simulated ones are no bodies of the same bus
        registry_.add(driver);
    }
}

void PlatformCameraDrivers::onUsbEvent(UsbWatcherClient::UsbEvent event) {
    // Asked on attach and detach alike, as either may change a maker's list.
    for (const auto &maker : makers_)
        async::detach(this, discarded(maker->listDevices()), [](const Problem &) {}); // it has noted them
    if (event == UsbWatcherClient::UsbEvent::detached) {
        note("🔌 USB 事件: 相机拔出");
        return tethered_.handleUsbDetach();
    }
    note("🔌 USB 事件: 相机插入，立即检测");
    async::detach(this, lookAtOnce(), noteProblem);
}

QCoro::Task<> PlatformCameraDrivers::lookAtOnce() {
    // The webcam listing is under way before the tethered camera is waited for, so neither delays
    // the other. If the attach fails, its problem leaves here without the webcams being waited
    // for.
    const async::Shared<CameraList> webcams(registry_.listDriver(&webcams_, true));
    auto attaching = tethered_.handleUsbAttach();
    co_await attaching;
    QFuture<CameraList> found = webcams.future();
    co_await found;
}
