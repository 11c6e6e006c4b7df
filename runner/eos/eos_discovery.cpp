/*
 * Keeps the list of cameras whose names pass the Canon EOS test, fed both by the browser's
 * callbacks and by a timer that polls its device list. Both ways end in list(), which reports a
 * find, while lose() reports an end and starts the polling again. If the browser stays empty
 * although a camera may be there, it is replaced, once per attach. A report that USB is absent
 * drops the browser, the list and the timer together.
 */
#include "runner/eos/eos_discovery.h"

#include "runner/eos/ic_camera_log.h"
#include "runner/eos/ic_camera_profile.h"

#include <algorithm>

EosDiscovery::EosDiscovery(MakeBrowser makeBrowser, EosClock clock, Events events)
    : makeBrowser_(std::move(makeBrowser)), clock_(clock), events_(std::move(events)) {
    connect(&pollTimer_, &QTimer::timeout, this, [this] { poll(); });
}

EosDiscovery::~EosDiscovery() {
    if (browser_) browser_->stop();
}

void EosDiscovery::start() {
    if (browser_) return;
    openBrowser();
    ICCameraLog::console("📷 [ICPtp] 浏览器已启动（PTP 直通）");
    poll();
    pollTimer_.start(clock_.paced(0.25));
}

void EosDiscovery::openBrowser() {
    if (browser_) browser_->stop();
    // The count belonged to the old browser. While it is unset, mayRebuild() says no.
    enumeratedDevices_.reset();
    browser_ = makeBrowser_();
    browser_->start({.added = [this](const PtpCamera &camera) { add(camera); },
                     .removed =
                         [this](const PtpCamera &camera) {
                             events_.log("ICC remove ignored while USB present uid=" + camera->uuid());
                         },
                     .leftBus = [this](const PtpCamera &camera) { lose(camera); },
                     .enumerated = [this] { enumerated(); }});
}

PtpCamera EosDiscovery::find(const QString &uid) const {
    const auto found = std::ranges::find(cameras_, uid, [](const PtpCamera &camera) { return camera->uuid(); });
    return found == cameras_.end() ? nullptr : *found;
}

std::optional<bool> EosDiscovery::isEos(const QString &usbPort) const {
    if (browser_)
        for (const PtpCamera &camera : browser_->devices())
            if (camera->identity().usbPort == usbPort)
                return ICCameraPreviewPolicy::shouldUseCanonEosProtocol(camera->name());
    return {};
}

void EosDiscovery::poll() {
    if (isAbsent() || !browser_) return;
    std::vector<PtpCamera> devices = browser_->devices();
    // Sorted so that several new cameras are reported in the same order, whatever order the
    // browser gives.
    std::ranges::sort(devices, {}, [](const PtpCamera &camera) { return camera->uuid(); });
    for (const PtpCamera &camera : devices) {
        if (!ICCameraPreviewPolicy::shouldUseCanonEosProtocol(camera->name()) || find(camera->uuid())) continue;
        list(camera);
    }
    // Counts only polls in a row that saw no device at all; a camera of another make or one still
    // being identified sets it back to 0.
    emptyPolls_ = devices.empty() && !browser_->isIdentifying() ? emptyPolls_ + 1 : 0;
    constexpr int threeSeconds = 12;
    // Twelve polls, 0.25 s apart, make the three seconds.
    if (emptyPolls_ == threeSeconds && cameras_.isEmpty() && !rebuiltForThisAttach_) {
        events_.log("ICC discovery is empty; rebuilding the application browser once");
        rebuildBrowser("empty_poll_fallback");
    }
    // From here on further cameras come through add(), until searchAgain() restarts the timer.
    if (!cameras_.isEmpty()) pollTimer_.stop();
}

void EosDiscovery::rebuildBrowser(const QString &reason) {
    // The flag is set before the work and cleared only by usbPresenceChanged(), so a second reason
    // in the same attach does nothing.
    if (std::exchange(rebuiltForThisAttach_, true)) return;
    emptyPolls_ = 0;
    openBrowser();
    events_.log(QString("CAM_LATENCY stage=browser_rebuild elapsed_ms=%1 reason=%2").arg(msSinceAttach()).arg(reason));
}

bool EosDiscovery::mayRebuild() const {
    // Both optionals compare false while unset, so USB must have been reported and an enumeration
    // must have ended with nothing. Callers need a browser_ by then.
    return physicalUsbPresent_ == true && enumeratedDevices_ == 0 && !browser_->isIdentifying() && cameras_.isEmpty() &&
           !rebuiltForThisAttach_;
}

void EosDiscovery::enumerated() {
    const auto devices = browser_->devices();
    enumeratedDevices_ = qsizetype(devices.size());
    events_.log(QString("📋 本地设备枚举完成，browser.devices.count=%1").arg(devices.size()));
    for (const PtpCamera &camera : devices)
        events_.log("  ↳ " + camera->name() + " (uid=" + camera->uuid() + ")");
    // Later, since the browser that would go is the one that calls.
    if (mayRebuild())
        QTimer::singleShot(0, this, [this] {
            // Asked again, since a camera may have been listed or the cable pulled before this
            // runs.
            if (browser_ && mayRebuild()) rebuildBrowser("usb_present_after_empty_enumeration_callback");
        });
}

void EosDiscovery::add(const PtpCamera &camera) {
    if (isAbsent()) return;
    const QString uid = camera->uuid();
    if (!ICCameraPreviewPolicy::shouldUseCanonEosProtocol(camera->name()))
        return events_.log("ICC camera deferred to vendor-neutral driver: " + camera->name());
    // The same uid under another handle: the old one is reported lost before the new one is found,
    // unless it is connected.
    if (const PtpCamera known = find(uid); known && known != camera) {
        if (events_.isConnected(uid)) return events_.log("didAdd replacement ignored while connected uid=" + uid);
        lose(known);
    }
    if (!find(uid)) list(camera);
}

void EosDiscovery::list(const PtpCamera &camera) {
    if (isLeftAlone(camera->uuid())) return;
    events_.log("CAM_FOUND " + camera->name() + " uid=" + camera->uuid());
    cameras_ << camera;
    if (!attachedAt_) attachedAt_ = EosClock::now();
    events_.found(camera);
}

void EosDiscovery::lose(const PtpCamera &camera) {
    // Cameras that were not listed, or were lost already, stop here, so one end is reported once.
    if (!cameras_.removeOne(camera)) return;
    if (cameras_.isEmpty()) attachedAt_.reset();
    events_.lost(camera);
    searchAgain();
}

void EosDiscovery::searchAgain() {
    if (browser_ && !pollTimer_.isActive()) pollTimer_.start(clock_.paced(0.25));
}

void EosDiscovery::takeBack(const QString &uid) {
    if (leftAlone_.remove(uid)) poll();
}

void EosDiscovery::usbPresenceChanged(bool present) {
    events_.log(QString("CAM_USB present=") + (present ? "true" : "false"));
    // True for the first report or after an absence. A repeated "present" leaves the rebuild flag
    // alone.
    const bool newAttach = physicalUsbPresent_ != true;
    physicalUsbPresent_ = present;
    if (!present) {
        // No lost event is sent for these; the caller of this method has to deal with the end
        // itself.
        cameras_.clear();
        rebuiltForThisAttach_ = false;
        enumeratedDevices_.reset();
        attachedAt_.reset();
        if (browser_) browser_->stop();
        browser_.reset();
        pollTimer_.stop();
        return;
    }
    if (newAttach) rebuiltForThisAttach_ = false;
    if (!attachedAt_) attachedAt_ = EosClock::now();
    emptyPolls_ = 0;
    start();
    poll();
    // For a browser that ran before USB was reported and had already enumerated nothing: no need
    // to wait for twelve empty polls.
    if (mayRebuild()) rebuildBrowser("usb_present_after_empty_initial_enumeration");
    searchAgain();
}

qint64 EosDiscovery::msSinceAttach() const { return attachedAt_ ? qint64((EosClock::now() - *attachedAt_) * 1000) : 0; }
