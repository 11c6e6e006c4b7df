/*
 * Keeps cameras_, the list of cameras that this driver handles, and opens a session for each as it
 * is listed. The browser's callbacks and a timed poll both feed the list through listDevice, and
 * the poll rests once a camera is there. A camera leaves through loseDevice, or with all others
 * when the USB report says that nothing is attached. A browser that finds nothing is replaced, at
 * most once for each attachment, which rebuiltForThisAttach_ remembers.
 */
#include "runner/eos/ic_ptp_live_view.h"

#include <algorithm>

// Which cameras are there.

QVariantList ICPtpLiveView::listDevices() {
    startBrowserIfNeeded();
    QVariantList devices;
    for (const auto &[uid, device] : cameras_) {
        const QString name = device->name();
        devices << QVariantMap{{"deviceId", deviceId(uid)}, {"uniqueID", uid},         {"name", name},
                               {"modelID", name},           {"manufacturer", "Canon"}, {"isExternal", true}};
    }
    return devices;
}

void ICPtpLiveView::startBrowserIfNeeded() {
    if (browser_) return;
    openBrowser();
    ICCameraLog::console("📷 [ICPtp] 浏览器已启动（PTP 直通）");
    // Cameras the browser already knows are picked up at once, without waiting for the first tick
    // of the timer.
    pollExistingDevices();
    pollTimer_.start(paced(0.25));
}

void ICPtpLiveView::openBrowser() {
    if (browser_) browser_->stop();
    // A count from the old browser must not serve as a reason to replace the new one.
    enumeratedDevices_.reset();
    browser_ = setup_.makeBrowser();
    // Removal and leaving the bus differ in weight: loseDevice may ignore the first but believes
    // the second.
    browser_->start({.added = [this](const PtpCamera &device) { addDevice(device); },
                     .removed = [this](const PtpCamera &device) { loseDevice(device, false); },
                     .leftBus = [this](const PtpCamera &device) { loseDevice(device, true); },
                     .enumerated = [this] { enumerated(); }});
}

// The pointer leads into cameras_ and holds until that list changes.
const ICPtpLiveView::Listed *ICPtpLiveView::find(const QString &uid) const {
    const auto found = std::ranges::find(cameras_, uid, &Listed::uid);
    return found == cameras_.end() ? nullptr : &*found;
}

// A known uid is not enough: another object under the same uid is a replacement, and counts as not
// listed.
bool ICPtpLiveView::isListed(const QString &uid, const PtpCamera &device) const {
    const Listed *listed = find(uid);
    return listed && listed->device == device;
}

void ICPtpLiveView::pollExistingDevices() {
    if (isAbsent() || !browser_) return;
    std::vector<PtpCamera> devices = browser_->devices();
    // Sorted so that the order of the list, and with it the camera that gets primePreview, does
    // not depend on the browser's order.
    std::ranges::sort(devices, {}, [](const PtpCamera &device) { return device->uuid(); });
    for (const PtpCamera &device : devices) {
        if (!ICCameraPreviewPolicy::shouldUseCanonEosProtocol(device->name()) || find(device->uuid())) continue;
        ICCameraLog::console("📷 [ICPtp] 轮询补发现相机: " + device->name());
        listDevice(device->uuid(), device);
    }
    // Counts empty polls in a row. One found device, even of another make, or a browser still
    // identifying sets it back to 0.
    emptyPolls_ = devices.empty() && !browser_->isIdentifying() ? emptyPolls_ + 1 : 0;
    // 12 polls at 0.25 s each.
    constexpr int threeSeconds = 12;
    if (emptyPolls_ == threeSeconds && !connection_ && sessionOpening_.isEmpty() && !rebuiltForThisAttach_) {
        writeDiag("ICC discovery is empty; rebuilding the application browser once");
        rebuildBrowserFresh("empty_poll_fallback");
    }
    if (!cameras_.isEmpty()) pollTimer_.stop();
}

void ICPtpLiveView::rebuildBrowserFresh(const QString &reason) {
    // Reads and sets the flag in one step, so a second reason during the same attachment does
    // nothing.
    if (std::exchange(rebuiltForThisAttach_, true)) return;
    emptyPolls_ = 0;
    openBrowser();
    const QString elapsed =
        attachUptime_ ? " elapsed_ms=" + QString::number(qint64((uptime() - *attachUptime_) * 1000)) : QString();
    writeDiag("CAM_LATENCY stage=browser_rebuild" + elapsed + " reason=" + reason);
}

// Until an enumeration has finished, enumeratedDevices_ is empty, which does not equal 0, so a
// browser still at its first search is not replaced. It has a value only while a browser exists,
// hence browser_ can be used here.
bool ICPtpLiveView::mayRebuildForEmptyEnumeration() const {
    return physicalUsbPresent_ == true && enumeratedDevices_ == 0 && !browser_->isIdentifying() && cameras_.isEmpty() &&
           sessionOpening_.isEmpty() && !rebuiltForThisAttach_;
}

void ICPtpLiveView::enumerated() {
    const auto devices = browser_->devices();
    enumeratedDevices_ = qsizetype(devices.size());
    writeDiag(QString("📋 本地设备枚举完成，browser.devices.count=%1").arg(devices.size()));
    for (const PtpCamera &device : devices)
        writeDiag("  ↳ " + device->name() + " (uid=" + device->uuid() + ")");
    // Later, since the browser that would go is the one that calls.
    if (mayRebuildForEmptyEnumeration())
        QTimer::singleShot(0, this, [this] {
            // Asked again, because a camera may have been listed or the cable pulled before this
            // ran.
            if (mayRebuildForEmptyEnumeration()) rebuildBrowserFresh("usb_present_after_empty_enumeration_callback");
        });
}

void ICPtpLiveView::addDevice(const PtpCamera &device) {
    if (isAbsent()) return;
    const QString uid = device->uuid();
    if (!ICCameraPreviewPolicy::shouldUseCanonEosProtocol(device->name()))
        return writeDiag("ICC camera deferred to vendor-neutral driver: " + device->name());
    if (find(uid) && !isListed(uid, device)) {
        // The connected object stays in use. Without a connection the old entry is dropped
        // instead, and the new object is listed below.
        if (connection_ && connection_->uid == uid)
            return writeDiag("didAdd replacement ignored while connected uid=" + uid);
        invalidateSession(true);
        forget(uid);
    }
    writeDiag("didAdd " + device->name() + " uid=" + uid);
    if (!find(uid)) listDevice(uid, device);
}

void ICPtpLiveView::listDevice(const QString &uid, const PtpCamera &device) {
    // Must come before the session is opened, whose callback ignores cameras that are not listed.
    cameras_.append({uid, device});
    // An earlier time from the USB report is kept, so the latency is measured from the first sign
    // of the camera.
    if (!attachUptime_) attachUptime_ = uptime();
    openDeviceSession(uid, device);
    send("iccDeviceListChanged");
    if (cameras_.first().uid == uid) primePreview(uid);
}

// The session records must go with the entry. Otherwise openDeviceSession would take a returning
// camera with this uid for open and do nothing.
void ICPtpLiveView::forget(const QString &uid) {
    cameras_.removeIf([&](const Listed &listed) { return listed.uid == uid; });
    sessionReady_.remove(uid);
    sessionOpening_.remove(uid);
    sessionErrors_.remove(uid);
}

// The system sometimes misses a camera that is there, so only the cable is believed: the application's report, or the
// USB bus about this one camera.
void ICPtpLiveView::loseDevice(const PtpCamera &device, bool certain) {
    const QString uid = device->uuid();
    // A late goodbye from an object that was already replaced must not remove its successor.
    if (!isListed(uid, device)) return;
    const double stableWindow = 3.0 * setup_.pace;
    // With a pace of 1, an uncertain removal 2 s after connecting is ignored. After 4 s it is
    // accepted, provided isAbsent() holds as well.
    const bool justConnected = connectedAt_ && uptime() - *connectedAt_ < stableWindow;
    if (!certain && (!isAbsent() || justConnected)) return writeDiag("ICC remove ignored while USB present uid=" + uid);

    forget(uid);
    // Another camera's session goes on.
    if (ptpCamera_ == device || connectTaskDevice_ == deviceId(uid) || (!connection_ && !connectTask_)) {
        invalidateSession(true);
        attachUptime_.reset();
    }
    send("iccDeviceListChanged");
    restartPollingForRecovery();
}

void ICPtpLiveView::restartPollingForRecovery() {
    if (pollTimer_.isActive()) return;
    writeDiag("🔄 相机已断开，启动恢复轮询");
    pollTimer_.start(paced(0.25));
}

void ICPtpLiveView::usbPresenceChanged(bool present) {
    writeDiag(QString("CAM_USB present=") + (present ? "true" : "false"));
    // Read before the new value is stored. A repeated report of presence is no new attachment and
    // does not allow another rebuild.
    const bool newAttach = physicalUsbPresent_ != true;
    physicalUsbPresent_ = present;
    if (!present) {
        invalidateSession(true);
        cameras_.clear();
        sessionReady_.clear();
        sessionOpening_.clear();
        sessionErrors_.clear();
        rebuiltForThisAttach_ = false;
        enumeratedDevices_.reset();
        attachUptime_.reset();
        // The browser goes too, so the next attachment starts with a new one.
        if (browser_) browser_->stop();
        browser_.reset();
        pollTimer_.stop();
        send("iccDeviceListChanged");
        return;
    }
    if (newAttach) rebuiltForThisAttach_ = false;
    if (!attachUptime_) attachUptime_ = uptime();
    emptyPolls_ = 0;
    startBrowserIfNeeded();
    pollExistingDevices();
    // A browser already running may have finished with 0 devices before the cable was reported.
    // The check in enumerated() could not pass then, so it is made up for here.
    if (mayRebuildForEmptyEnumeration()) rebuildBrowserFresh("usb_present_after_empty_initial_enumeration");
    restartPollingForRecovery();
}
