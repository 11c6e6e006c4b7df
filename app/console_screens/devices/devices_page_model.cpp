/*
 * Runs the page of cameras and printers: it keeps their cards up to date, chooses the camera whose
 * settings are shown, and starts searches, brightening and calibration. Signals and two timers
 * lead to update(), which builds the cards and tells only of real differences. showCamera()
 * settles which camera is meant, hands it to params_ and then calls update(). Searches go through
 * look(), scan() and endScan(), with scanning_ set for that time.
 */
#include "console_screens/devices/devices_page_model.h"

using namespace std::chrono_literals;
using camera::LinkState;

namespace {

// The numbers run from 0 to 4 by position, so a new status put in between would shift those after
// it.
enum CardStatus { Online, Busy, Idle, Offline, Error }; // as DeviceStatusCard has them

// A fresh picture counts only for a disconnected camera, which is then Online instead of Idle.
// States not named here show as Busy.
CardStatus statusOf(LinkState state, bool isLive) {
    switch (state) {
    case LinkState::connected:
    case LinkState::liveView:
        return Online;
    case LinkState::disconnected:
        return isLive ? Online : Idle;
    case LinkState::error:
        return Error;
    default:
        return Busy;
    }
}

// Missing paper counts as an error. Without a default case, a compiler can warn of a status that
// is not handled.
CardStatus statusOf(PrinterStatus status) {
    switch (status) {
    case PrinterStatus::Ready:
        return Online;
    case PrinterStatus::Printing:
        return Busy;
    case PrinterStatus::Idle:
        return Idle;
    case PrinterStatus::Offline:
        return Offline;
    case PrinterStatus::PaperOut:
    case PrinterStatus::Error:
        break;
    }
    return Error;
}

// Dividing by 1024.0 keeps the fraction: 1536 gives "1.5", where whole numbers would give 1.
QString gigabytes(int megabytes) { return QString::number(megabytes / 1024.0, 'f', 1); }

} // namespace

DevicesPageModel::DevicesPageModel(const CameraControl &control, CanonCcapiDriver &wifiCameras, PrinterList &printers,
                                   NoticeService &notices, Navigator &navigator, const PageHandle &page)
    : control_(control), printerList_(printers), navigator_(navigator), params_(control, notices),
      calibration_(control.center, control.beauty, control.locale), wifi_(wifiCameras, control.locale) {
    CameraHub &hub = control_.center.hub();
    connect(&hub, &CameraHub::devicesChanged, this, &DevicesPageModel::showCamera);
    connect(&hub, &CameraHub::statusChanged, this, &DevicesPageModel::update);
    connect(&printerList_, &PrinterList::changed, this, &DevicesPageModel::update);
    connect(&params_, &DeviceParamsModel::changed, this, &DevicesPageModel::changed);
    connect(&params_, &DeviceParamsModel::told, this, &DevicesPageModel::say);
    connect(&calibration_, &SceneCalibration::changed, this, &DevicesPageModel::changed);
    connect(&calibration_, &SceneCalibration::told, this, &DevicesPageModel::say);
    // Applied calibration values are loaded into the parameters, so the page does not go on
    // showing the old ones.
    connect(&calibration_, &SceneCalibration::applied, &params_, &DeviceParamsModel::load);
    connect(&wifi_, &WifiCameraModel::added, this, [this] { look(&CameraHub::listDevices); });
    connect(&control_.live.bright(), &BrightPreviewStore::changed, this, &DevicesPageModel::changed);
    page.repeat(*this, 1s, [this] { update(); }); // a live picture tells nobody when it stops
    page.repeat(*this, 10s, [this] {
        async::detach(&printerList_, printerList_.refresh(), [](const Problem &) {}); // the cards tell
    });
    // A camera known already is shown at once, before the first search has ended.
    showCamera();
    look(&CameraHub::listDevices);
}

void DevicesPageModel::say(const QString &status) {
    status_ = status;
    emit changed();
}

void DevicesPageModel::rescan() { look(&CameraHub::lookAnew); }

void DevicesPageModel::look(Look look) {
    // One search at a time, and none while the page is busy. The call is dropped, not put off.
    if (scanning_ || isBusy()) return;
    scanning_ = true;
    scanError_.clear();
    emit changed();
    async::detach(this, scan(&control_.center.hub(), look, &printerList_, this),
                  [this](const Problem &problem) { endScan(problem.text()); });
}

void DevicesPageModel::endScan(const QString &problem) {
    // Must come before showCamera(), which holds on to a missing camera as long as scanning_ is
    // set.
    scanning_ = false;
    scanError_ = problem;
    showCamera();
    emit changed();
}

QCoro::Task<> DevicesPageModel::scan(CameraHub *hub, Look look, PrinterList *printers,
                                     QPointer<DevicesPageModel> self) {
    // The printers are asked before the cameras are waited for, so the two searches overlap. The
    // hub and the printer list come as arguments because the page may close meanwhile: only the
    // last line needs it, and checks.
    const async::Shared<void> printing(printers->refresh());
    auto listing = (hub->*look)();
    co_await listing;
    QFuture<void> listed = printing.future();
    co_await listed;
    if (self) self->endScan({});
}

// The one that is shown already, else the guests' own. Drivers that look anew may miss theirs meanwhile. A webcam that
// nobody has picked gives way to a better camera, as it does for guests.
void DevicesPageModel::showCamera() {
    CameraHub &hub = control_.center.hub();
    const bool isThere = findCamera(hub.service().devices(), kept_);
    // All of it must hold: the webcam is there, nobody picked it, and the page is not busy. If it
    // is the first of the familiar cameras, it is simply chosen again.
    const bool givesWay = isThere && !isPicked_ && !isBusy() && kept_.startsWith("webcam:");
    // A missing camera is replaced once no search runs. During one kept_ stays, so the camera
    // comes back by itself when its driver finds it again.
    if (givesWay || (!isThere && (kept_.isEmpty() || !scanning_))) {
        const CameraList cameras = hub.familiarCameras();
        kept_ = cameras.empty() ? QString() : cameras.front().id;
        isPicked_ = false;
    }
    // While the kept camera is missing, the parameters get an empty id, though kept_ still
    // remembers it.
    params_.show(findCamera(hub.service().devices(), kept_) ? kept_ : QString());
    update();
}

void DevicesPageModel::select(const QString &cameraId) {
    if (isBusy() || cameraId == this->cameraId()) return;
    // Both are set before showCamera(), which would otherwise let a chosen webcam give way at
    // once. An id that is not among the devices falls back to a familiar camera, unless a search
    // is running.
    kept_ = cameraId;
    isPicked_ = true;
    status_.clear();
    showCamera();
    emit changed();
}

QString DevicesPageModel::cameraName() const {
    const CameraDescriptor *camera = findCamera(control_.center.hub().service().devices(), cameraId());
    return camera ? camera->name : QString();
}

void DevicesPageModel::update() {
    QList<DeviceEntry> cameras, printers;
    for (const CameraDescriptor &camera : control_.center.hub().service().devices())
        cameras << entryOf(camera);
    for (const PrinterInfo &printer : printerList_.printers())
        if (!printer.isVirtual()) printers << entryOf(printer);
    const QString shown = cameraId();
    // This runs every second, so without the comparison the page would rebuild its cards each
    // time. The shown id is compared too, as it can change while the lists stay equal.
    if (cameras == cameras_ && printers == printerEntries_ && shown == shown_) return;
    cameras_ = cameras;
    printerEntries_ = printers;
    shown_ = shown;
    emit devicesChanged();
}

DeviceEntry DevicesPageModel::entryOf(const CameraDescriptor &camera) const {
    const LocaleService &locale = control_.locale;
    CameraHub &hub = control_.center.hub();
    const bool isLive = hub.service().frames().isFresh(camera.id);
    // A negative level means that the camera tells none. An empty battery still shows as "0%".
    const QString battery = camera.batteryPercent < 0 ? "--" : QString("%1%").arg(camera.batteryPercent);
    // With 1536 MB free of 30720 MB this reads "1.5 / 30.0 GB". A total below 1 counts as not
    // told.
    const QString card = camera.storageTotalMb < 1
                             ? locale.text("device_not_told")
                             : gigabytes(camera.storageFreeMb) + " / " + gigabytes(camera.storageTotalMb) + " GB";
    return {.id = camera.id,
            .name = camera.name,
            .maker = camera.manufacturer,
            .kind = camera::labelOf(camera.transport),
            .status = statusOf(hub.deviceFor(camera)->state(), isLive),
            .facts = {{"battery", locale.text("device_battery"), battery},
                      {"sd", locale.text("device_card"), card},
                      {"camera-iris", locale.text("device_lens"), camera.lens.isEmpty() ? "-" : camera.lens}}};
}

DeviceEntry DevicesPageModel::entryOf(const PrinterInfo &printer) const {
    const LocaleService &locale = control_.locale;
    const QString unknown = locale.text("device_not_told"); // no driver measures it
    return {.id = printer.id,
            .name = printer.name,
            .maker = printer.manufacturer,
            .kind = printerTypeName(printer.type),
            .status = statusOf(printer.status),
            .facts = {{"note-outline", locale.text("device_paper"), unknown},
                      {"water", locale.text("device_ribbon"), unknown},
                      {"crop", locale.text("device_paper_size"), "4x6"}}};
}

void DevicesPageModel::brighten(bool on) {
    if (cameraId().isEmpty() || isBusy()) return;
    // Everything comes in as an argument and nothing is captured: arguments are kept in the
    // coroutine, while captures would end with this lambda when brighten() returns, perhaps in the
    // middle of saving.
    const auto save = [](BrightPreviewStore *store, QString camera, bool on,
                         QPointer<DevicesPageModel> self) -> QCoro::Task<> {
        auto saving = store->setOn(camera, on);
        co_await saving;
        if (self) self->say(self->control_.locale.text(on ? "bright_preview_on" : "bright_preview_off"));
    };
    async::detach(this, save(&control_.live.bright(), cameraId(), on, this), [this](const Problem &problem) {
        say(control_.locale.text("bright_preview_failed", {{"problem", problem.text()}}));
    });
}

void DevicesPageModel::calibrate() {
    // Calibration waits until the parameters have loaded.
    if (cameraId().isEmpty() || isBusy() || params_.isLoading()) return;
    // Writing is not paused here. The calibration gets a function with which it can do so itself.
    calibration_.begin(cameraId(), [this] { return params_.pauseWrites(); });
}
