#include "runner/eos/ic_ptp_live_view.h"

#include "runner/eos/ic_photo_folder.h"

#include <QDir>
#include <QStorageInfo>
#include <QThreadPool>
#include <thread>

using namespace std::chrono_literals;

static const QString deviceIdPrefix = "iccptp:";

ICPtpLiveView::ICPtpLiveView(Setup setup) : setup_(std::move(setup)), log_(setup_.dataFolder + "/ptp_diag.log") {
    QDir().mkpath(setup_.dataFolder);
    sweepPhotos();
    connect(&sweepTimer_, &QTimer::timeout, this, [this] { sweepPhotos(); });
    sweepTimer_.start(1h);

    connect(&pollTimer_, &QTimer::timeout, this, [this] { pollExistingDevices(); });
    connect(&keepAliveTimer_, &QTimer::timeout, this, [this] { keepAlive(); });
    connect(&eventPollTimer_, &QTimer::timeout, this, [this] { schedulePtp(0, [this] { pollEvents(); }); });
    recoveryTimer_.setSingleShot(true);
    connect(&recoveryTimer_, &QTimer::timeout, this, [this] {
        async::detach(this, recoverPreview(recoveryReason_, recoveryRun_),
                      [this](const Problem &problem) { writeDiag("CAM_RECOVERY ended error=" + problem.logged()); });
    });
    QTimer::singleShot(0, this, [this] { startBrowserIfNeeded(); });
}

ICPtpLiveView::~ICPtpLiveView() {
    if (browser_) browser_->stop();
    gate_->reset(); // a command that still waits for its answer ends now
}

std::chrono::milliseconds ICPtpLiveView::paced(double seconds) const {
    return std::chrono::milliseconds(qint64(seconds * 1000 * setup_.pace));
}

void ICPtpLiveView::pause(double seconds) const { std::this_thread::sleep_for(paced(seconds)); }

// How many seconds to wait for what should come by itself. A test's camera is fast, its machine may be busy.
double ICPtpLiveView::patience(double seconds) const {
    constexpr double whatABusyMachineNeeds = 2;
    return std::max(seconds * setup_.pace, std::min(seconds, whatABusyMachineNeeds));
}

double ICPtpLiveView::uptime() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

QString ICPtpLiveView::photoFolder() const { return setup_.dataFolder + "/snapkiosk_raw"; }

void ICPtpLiveView::sweepPhotos() const {
    QThreadPool::globalInstance()->start([folder = photoFolder()] {
        sweepPhotoFolder(folder, QDateTime::currentDateTime(),
                         [&folder] { return QStorageInfo(folder).bytesAvailable(); });
    });
}

QString ICPtpLiveView::deviceId(const QString &uid) { return deviceIdPrefix + uid; }

QString ICPtpLiveView::uidOf(const QString &deviceId) {
    return deviceId.startsWith(deviceIdPrefix) ? deviceId.mid(deviceIdPrefix.size()) : QString();
}

void ICPtpLiveView::send(const QString &event, const QVariantMap &payload) {
    if (onEvent) onEvent(event, payload);
}

QVariantMap ICPtpLiveView::getState() const {
    QVariantMap state{{"connected", connection_ && !recoveringSession_ && !closingSession_ && !closing_},
                      {"quarantined", gate_->quarantined()},
                      {"recovering", recoveringSession_},
                      {"liveView", liveViewActive_.load()},
                      {"frameCount", qint64(frameCount_)}};
    if (!connection_) return state;
    state["deviceName"] = connection_->name;
    state["deviceId"] = deviceId(connection_->uid);
    return state;
}
