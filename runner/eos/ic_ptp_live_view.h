#pragma once

#include "runner/eos/eos_connection.h"

// The tethered Canon EOS cameras, as the application sees them: one connection, its live picture, which comes back by
// itself when it stops, its settings and its photos. A thin face on the GUI thread, which it never blocks. The way to a
// camera is EosConnection's, the talk with it EosSession's and its neighbours'.
class ICPtpLiveView : public QObject {
public:
    using Setup = EosConnection::Setup;

    explicit ICPtpLiveView(const Setup &setup);

    QVariantList listDevices();
    std::optional<bool> isEos(const QString &usbPort) { return connection_.discovery().isEos(usbPort); }
    void usbPresenceChanged(bool present) { connection_.usbPresenceChanged(present); }
    QVariantMap getState() const { return connection_.state(); }
    bool isConnectedTo(const QString &deviceId) const {
        return connection_.camera() && deviceIdOf(connection_.camera()) == deviceId;
    }

    QCoro::Task<QVariantMap> connectCamera(QString deviceId) { return connection_.connectCamera(deviceId); }
    QCoro::Task<> disconnectCamera() { return connection_.disconnectCamera(); }
    QCoro::Task<> leaveCameraAlone(QString deviceId) { return connection_.leaveAlone(deviceId); }
    void takeCameraBack(const QString &deviceId) { connection_.takeBack(deviceId); }
    // Before the program ends, and before async::finishAll(). True: the camera is free.
    QCoro::Task<bool> resetCameraBeforeExit() { return connection_.resetBeforeExit(); }

    QCoro::Task<> startLiveView();
    void stopLiveView();
    void replayRecentFrame();

    QCoro::Task<QVariantList> getAllPropertyOptions();
    QCoro::Task<QVariant> getPropertyOptions(quint32 code);
    QCoro::Task<bool> setEOSProperty(quint16 code, quint32 value); // true: the camera confirmed it

    QCoro::Task<> preFocus();
    QCoro::Task<> cancelPreFocus();
    QCoro::Task<QVariantMap> capturePhoto(EosShot::Wish wish = {});
    bool takeBackPhoto(const QString &shotId); // false: no such shot waits, or its shutter has fired

    quint64 generation() const { return connection_.generation(); }

    // Set by whoever listens; both are called on the GUI thread.
    std::function<void(const QByteArray &jpeg)> onFrame;
    std::function<void(const QString &name, const QVariantMap &payload)> onEvent;

private:
    using Body = EosConnection::Body;

    void send(const QString &event, const QVariantMap &payload);
    void showFrame(const QByteArray &jpeg);
    void found(const PtpCamera &camera);
    QCoro::Task<> prime(QString deviceId);
    QCoro::Task<> startPreviewOnce(quint64 epoch, quint64 revision);
    void scheduleRecovery(const QString &reason);
    void cancelRecovery();
    QCoro::Task<> recoverPreview(quint64 run);

    struct Frame {
        QByteArray jpeg;
        double shownAt = 0;
    };
    std::optional<Frame> latestFrame_;
    bool hasShownFrames_ = false; // since a camera was found
    bool isWanted_ = false;       // the live picture
    std::optional<async::Shared<void>> previewTask_;
    std::optional<quint64> primingIn_; // epoch
    QTimer eventPollTimer_, recoveryTimer_, sweepTimer_;
    QString recoveryReason_;
    int recoveryAttempts_ = 0;
    quint64 recoveryRun_ = 0;
    QList<std::weak_ptr<EosShot>> shots_;

    EosConnection connection_; // last: it tells us until its end
};
