#pragma once

#include "base/async.h"
#include "platform/ptp_cameras/ptp_camera_browser.h"
#include "platform/serial_queue/serial_queue.h"
#include "runner/eos/ic_camera_command_gate.h"
#include "runner/eos/ic_camera_log.h"
#include "runner/eos/ic_camera_profile.h"
#include "runner/eos/ic_camera_property_cache.h"
#include "runner/eos/ic_canon_protocol.h"
#include "runner/eos/ic_late_events.h"
#include "runner/eos/ic_ptp_error.h"

#include <QHash>
#include <QTimer>
#include <QVariant>

// Drives the Canon EOS cameras on the cable: finds them, holds a session with one of them, and gets its live picture,
// its settings and its photos. Each concern has a source file of its own: ic_ptp_live_view_CONCERN.cpp.
//
// Public functions belong to the GUI thread and never block it. PTP commands run one after another on a queue of their
// own. Whatever waited checks afterwards whether its session (the gate's generation) still lasts.
class ICPtpLiveView : public QObject {
public:
    struct Setup {
        std::function<std::unique_ptr<PtpCameraBrowser>()> makeBrowser;
        QString dataFolder;            // gets photos and the camera log
        bool keepFrameSamples = false; // for diagnostics: they show guests
        double pace = 1;               // tests shorten every wait
    };

    explicit ICPtpLiveView(Setup setup);
    ~ICPtpLiveView() override; // after resetCameraBeforeExit() and async::finishAll()

    QVariantList listDevices();
    void usbPresenceChanged(bool present);
    QVariantMap getState() const;

    QCoro::Task<QVariantMap> connectCamera(QString deviceId);
    QCoro::Task<> disconnectCamera();
    QCoro::Task<bool> resetCameraBeforeExit(); // true: the camera is free

    QCoro::Task<> startLiveView();
    void stopLiveView();
    void replayRecentFrame();

    QCoro::Task<QVariantList> getAllPropertyOptions();
    QCoro::Task<QVariant> getPropertyOptions(quint32 code);
    QCoro::Task<bool> setEOSProperty(quint16 code, quint32 value); // true: the camera confirmed it

    QCoro::Task<> preFocus();
    QCoro::Task<> cancelPreFocus();
    QCoro::Task<QVariantMap> capturePhoto();

    quint64 generation() const { return gate_->generation(); }

    // Set by whoever listens; both are called on the GUI thread.
    std::function<void(const QByteArray &jpeg)> onFrame;
    std::function<void(const QString &name, const QVariantMap &payload)> onEvent;

private:
    using Notice = ICCanonCaptureProtocol::ObjectNotice;
    using FocusOutcome = ICCanonFocusProtocol::Outcome;

    struct Listed {
        QString uid;
        PtpCamera device;
    };
    struct Connection {
        QString uid;
        QString name;
        int productId = 0;
        PtpCamera device;
    };
    struct Closing {
        bool answered = false;
        QString error;
    };
    struct Frame {
        QByteArray jpeg;
        double uptime = 0;
        quint64 epoch = 0;
    };
    struct Reply {
        quint16 code = 0;
        QByteArray data = {};
        bool wasSent = false; // the camera got the command, whatever became of the answer
        bool ok() const { return code == PtpCode::Ok; }
    };
    // Photos that a camera has announced, or must still announce, and that we don't have. Kept as long as it is plugged
    // in, whatever happens to its sessions.
    struct OwedPhotos {
        std::weak_ptr<PtpCameraDevice> camera;
        QList<Notice> notices;   // since the shutter fired
        QList<Notice> late;      // of earlier shots
        bool shotIsOpen = false; // the shutter has fired, and its photo has not arrived
        QSet<quint32> saved;     // since the shutter fired, and not confirmed: they may be announced again
        QSet<quint32> wanted;    // their download has begun, so they are no files beside a JPEG
        QHash<quint32, int> refusals;
        double retryAt = 0; // after a photo could not be written
    };
    // What is known of the camera in a session. Belongs to the PTP queue.
    struct Session {
        PtpCamera camera;
        ICCameraCompatibilityProfile profile;
        quint32 liveOutput = 2; // brings the live picture to us
        ICCameraPropertyCache properties;
        std::optional<QSet<quint16>> operations;
        std::optional<quint64> capacityAcknowledgedIn; // epoch

        ICCanonFocusProtocol::Preparation focus;
        std::optional<quint8> lastFocusStatus;
        int focusFrames = 0;
        double focusLastFrameAt = 0;
        double focusLongestGap = 0;

        std::shared_ptr<OwedPhotos> owed;
    };
    struct Shot; // what one capture has to undo at its end

    // Helpers
    std::chrono::milliseconds paced(double seconds) const;
    void pause(double seconds) const; // on the PTP queue
    double patience(double seconds) const;
    static double uptime();
    static QString deviceId(const QString &uid);
    static QString uidOf(const QString &deviceId); // empty when it is no id of ours
    QString photoFolder() const;
    void sweepPhotos() const;
    void writeDiag(const QString &message) { log_.write(message, generation()); }
    void send(const QString &event, const QVariantMap &payload = {});

    // The PTP queue
    Reply sendPTP(quint16 operation, const QList<quint32> &parameters, double timeout, const QByteArray &dataOut = {});
    Reply writeProperty(quint16 code, quint32 value, double timeout);
    static void requirePTP(quint16 code, const QString &operation);
    void logCommand(quint16 operation, quint16 code, const QString &timing);
    void recoverFromTimeout(quint64 epoch, quint16 operation);
    void renewSession(quint64 epoch, const PtpCamera &camera);
    bool runJob(quint64 epoch, const std::function<void()> &work);
    void schedulePtp(double after, std::function<void()> work); // dropped when the session has changed by then
    template <class Work>
    auto onPtpQueue(Work work) -> QCoro::Task<std::invoke_result_t<Work>>; // throws ICCancelled when it has
    template <class Work>
    QCoro::Task<bool> tryOnPtpQueue(Work work); // false when it has

    // Discovery
    void startBrowserIfNeeded();
    void openBrowser();
    void pollExistingDevices();
    void rebuildBrowserFresh(const QString &reason);
    bool mayRebuildForEmptyEnumeration() const;
    void addDevice(const PtpCamera &device);
    void listDevice(const QString &uid, const PtpCamera &device);
    void loseDevice(const PtpCamera &device, bool certain);
    void enumerated();
    void restartPollingForRecovery();
    void forget(const QString &uid);
    const Listed *find(const QString &uid) const;
    bool isListed(const QString &uid, const PtpCamera &device) const;
    bool isAbsent() const { return physicalUsbPresent_ == false; }

    // Connection
    QCoro::Task<QVariantMap> connectOnce(QString deviceId, quint64 attempt);
    QCoro::Task<> waitForSession(Listed camera, quint64 attempt);
    void openDeviceSession(const QString &uid, const PtpCamera &device);
    void takeOver(const PtpCamera &device);
    void enterRemoteMode(double timeout);
    QVariantMap connectionAnswer(const QString &deviceId) const;
    void startKeepAlive();
    void keepAlive();

    // Close
    static std::shared_ptr<Closing> requestClose(const PtpCamera &device);
    QCoro::Task<> awaitClose(std::shared_ptr<Closing> closing);
    QCoro::Task<> closeDeviceSession(PtpCamera device, quint64 epoch);
    QCoro::Task<> releaseCamera();
    QCoro::Task<> releaseForAnother();
    QCoro::Task<> closeOtherSessions();
    QCoro::Task<> fetchOwedPhotos();
    void cancelConnecting();
    void liftQuarantine();
    void leaveRemoteMode();
    void resetBody();
    void restoreDestination(double timeout);
    void invalidateSession(bool notify, bool keepConnecting = false);
    QCoro::Task<> recoverQuarantinedSessionInPlace(Listed camera, quint64 attempt);

    // Live view
    QCoro::Task<> startPreviewOnce(quint64 epoch, quint64 revision);
    void switchLiveViewOn();
    void awaitFirstFrame(const std::function<void()> &requireCurrent);
    void schedulePull(double after);
    void pullOnce();
    std::optional<double> judgeFrame(const Reply &reply);
    std::optional<double> judgeFailure(const Reply &reply);
    void countFocusFrame();
    void keepFrameSample(const QByteArray &jpeg);
    void deliverFrame(const QByteArray &jpeg);
    void failPreview(const QString &reason);
    void primePreview(const QString &uid);
    QCoro::Task<> prime(QString uid);
    void schedulePreviewRecovery(const QString &reason);
    void cancelPreviewRecovery();
    QCoro::Task<> recoverPreview(QString reason, quint64 run);
    void releaseShutter();

    // Events
    void startEventPolling();
    void stopEventPolling() { eventPollTimer_.stop(); }
    void pollEvents();
    bool pumpEosEvents(double timeout);
    bool parseEosEventDataset(const QByteArray &dataset);
    void applyRecord(const ICCanonRecord &record);
    void applyFocusReport(const ICCanonRecord &record);
    void noteObject(const Notice &notice);
    void logOnce(const QString &key, const QString &message);

    // Properties
    bool writeAndConfirm(quint16 code, quint32 value);

    // Focus
    void requireCaptureTransport();
    bool awaitReport(double seconds, double interval, const std::function<bool()> &reported);
    void prepareCaptureSync();
    void directPhotosToComputer();
    void announceCapacity();
    bool chooseLiveViewAF();
    void startFocus(bool usesLiveViewAF);
    void releasePreparedFocusSync();
    bool isFocusPrepared() const;

    // Capture
    QVariantMap captureSync(const QString &deviceName);
    void awaitFocus();
    void pressShutter(Shot &shot);
    bool isPhotoAnnounced() const;
    void settleEarlierShot();
    void awaitPhoto();
    Notice chooseNotice() const;
    QByteArray download(const Notice &notice);
    QString save(const Notice &notice, const QByteArray &photo);
    void confirmTransfer(const Notice &notice);
    void forgetNotice(quint32 handle);
    void rescueOwedPhotos();
    void rescue(const Notice &notice);
    void endShot(const Shot &shot);
    void restorePreview();

    const Setup setup_;
    const std::shared_ptr<ICCameraCommandGate> gate_ = std::make_shared<ICCameraCommandGate>();
    ICCameraLog log_;
    QTimer sweepTimer_; // of the photo folder

    // The GUI thread's: discovery
    std::unique_ptr<PtpCameraBrowser> browser_;
    QList<Listed> cameras_;
    std::optional<bool> physicalUsbPresent_; // nothing: never told
    std::optional<qsizetype> enumeratedDevices_;
    bool rebuiltForThisAttach_ = false;
    int emptyPolls_ = 0;
    std::optional<double> attachUptime_;
    QTimer pollTimer_;

    // sessions
    QSet<QString> sessionOpening_;
    QSet<QString> sessionReady_;
    QHash<QString, QString> sessionErrors_;
    std::optional<async::Shared<QVariantMap>> connectTask_;
    QString connectTaskDevice_;
    quint64 connectAttempt_ = 0; // a connection that carries an older number is cancelled
    std::optional<Connection> connection_;
    PtpCamera ptpCamera_; // got commands, though it may not be connected yet
    std::optional<double> connectedAt_;
    QTimer keepAliveTimer_;
    std::shared_ptr<Closing> closing_; // stays until the camera has confirmed that it is free
    bool closingSession_ = false;
    bool recoveringSession_ = false;

    // live view
    std::optional<async::Shared<void>> previewTask_;
    std::optional<quint64> primingIn_; // epoch
    QTimer recoveryTimer_;
    QString recoveryReason_;
    int recoveryAttempts_ = 0;
    quint64 recoveryRun_ = 0;
    std::optional<Frame> latestFrame_;
    QTimer eventPollTimer_;

    const std::shared_ptr<ICLateEvents> lateEvents_ = std::make_shared<ICLateEvents>();

    // Read and written by both threads; epochs and revisions decide what is still meant.
    std::atomic<quint64> previewRevision_ = 0;
    std::atomic<bool> liveViewActive_ = false;
    std::atomic<bool> captureActive_ = false;
    std::atomic<bool> firstFramePending_ = true;
    std::atomic<int> frameCount_ = 0;

    // The PTP queue's
    Session session_;
    std::optional<quint64> operationEpoch_; // of the running job
    std::optional<double> longestAnswer_;   // in seconds, for commands that would wait longer
    quint64 pullLoop_ = 0;                  // pulls of an older loop end
    int failedPulls_ = 0;
    int emptyPulls_ = 0;
    int loggedEmptyFrames_ = 0;
    QHash<QString, std::shared_ptr<OwedPhotos>> owedPhotos_; // by camera
    QHash<QString, quint32> originalDestinations_;           // where each camera stored its photos before we came
    QSet<QString> logged_;

    SerialQueue ptpQueue_; // last: its work uses all the rest
};

template <class Work>
auto ICPtpLiveView::onPtpQueue(Work work) -> QCoro::Task<std::invoke_result_t<Work>> {
    using Result = std::invoke_result_t<Work>;
    const auto promise = std::make_shared<QPromise<Result>>();
    promise->start();
    QFuture<Result> result = promise->future();
    ptpQueue_.post([this, promise, work = std::move(work), epoch = generation()] {
        try {
            const bool ran = runJob(epoch, [&] {
                if constexpr (std::is_void_v<Result>)
                    work();
                else
                    promise->addResult(work());
            });
            if (!ran) throw ICCancelled();
        } catch (...) {
            promise->setException(std::current_exception());
        }
        promise->finish();
    });
    co_return co_await result;
}

template <class Work>
QCoro::Task<bool> ICPtpLiveView::tryOnPtpQueue(Work work) {
    try {
        co_await onPtpQueue(work);
    } catch (const ICCancelled &) {
        co_return false;
    }
    co_return true;
}
