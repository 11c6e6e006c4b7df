#pragma once

#include "runner/eos/eos_device_sessions.h"
#include "runner/eos/eos_discovery.h"
#include "runner/eos/eos_shutter.h"

#include <QVariant>

QString deviceIdOf(const PtpCamera &camera); // by which the application names it

// The way to a camera and back: opens a session with each one at first sight, takes one of them under control, and
// leaves it so that it can be used by hand or by another program. Lives on the GUI thread and never blocks it; the talk
// with the camera (EosSession, EosPreview, EosShutter) runs on the queue of EosLink. Whatever waited checks afterwards
// whether its session (the gate's generation) still lasts.
class EosConnection : public QObject {
public:
    struct Setup {
        EosDiscovery::MakeBrowser makeBrowser;
        QString dataFolder;            // gets photos and the camera log
        bool keepFrameSamples = false; // for diagnostics: they show guests
        double pace = 1;               // tests shorten every wait
    };
    // All are called on the GUI thread.
    struct Events {
        std::function<void(const QString &name, const QVariantMap &payload)> send; // to the application
        std::function<void(const PtpCamera &camera)> found;
        std::function<void(const QByteArray &jpeg)> frame;
        std::function<void(const QString &reason)> previewFailed;
        std::function<void()> previewInterrupted; // on purpose: it shall not come back by itself
    };
    // The camera under control, as the queue knows it.
    struct Body {
        Body(const EosSession::Setup &talk, const PtpCamera &camera, const std::shared_ptr<EosMemory> &memory,
             const EosPreview::Setup &picture)
            : session(talk, camera, memory), preview(session, picture),
              shutter(talk.link, session, preview, picture.state) {}
        EosSession session;
        EosPreview preview;
        EosShutter shutter;
    };

    EosConnection(const Setup &setup, Events events);
    ~EosConnection() override;

    EosDiscovery &discovery() { return discovery_; }
    const PtpCamera &camera() const { return connection_; } // null: none is connected
    QVariantMap state() const;
    bool isStable() const; // connected, and nobody is about to change that
    bool isShooting() const { return link_.isShooting; }
    bool isClosing() const { return closingSession_ || isCloseUnconfirmed_; }
    quint64 generation() const { return gate_->generation(); }
    bool isQuarantined() const { return gate_->quarantined(); }
    void liftQuarantine(); // an end needs commands, and a camera that missed one answer may well give the next
    void log(const QString &message) { link_.log(message); }

    void usbPresenceChanged(bool present);
    // `byItself`: nobody has asked for this camera, so whoever asks for another one gets that.
    QCoro::Task<QVariantMap> connectCamera(QString deviceId, bool byItself = false);
    QCoro::Task<> disconnectCamera();
    QCoro::Task<> leaveAlone(QString deviceId); // others may have it, until takeBack()
    void takeBack(const QString &deviceId);
    QCoro::Task<bool> resetBeforeExit(); // true: the camera is free
    void interruptPreview();
    QCoro::Task<> freeButtons(); // that a camera may still hold down when it got stuck in the middle of something

    // Work with the camera on the queue. ICCancelled when there is none, or when its session ends before.
    template <class Work>
    auto run(Work work) {
        return link_.run([this, work = std::move(work)] {
            if (!body_) throw ICCancelled();
            return work(*body_);
        });
    }
    // The same for work that nobody misses then.
    template <class Work>
    QCoro::Task<> tryRun(Work work) {
        auto running = run(std::move(work));
        try {
            co_await running;
        } catch (const ICCancelled &) {
        }
    }
    void post(std::function<void(Body &)> work, double after = 0);

    const EosClock clock;
    EosLiveState live;

private:
    void found(const PtpCamera &camera);
    void lost(const PtpCamera &camera);
    QCoro::Task<QVariantMap> connectOnce(QString deviceId, quint64 attempt);
    QCoro::Task<> recoverInPlace(PtpCamera camera, quint64 attempt);
    void takeOver(const PtpCamera &camera);
    QVariantMap connected(const PtpCamera &camera);
    void cancelConnecting();
    QCoro::Task<> closeSession(PtpCamera camera);
    QCoro::Task<> closeOtherSessions();
    QCoro::Task<> fetchOwedPhotos();
    QCoro::Task<> release();
    QCoro::Task<> releaseForAnother();
    void invalidate(bool keepConnecting = false);

    const Setup setup_;
    const Events events_;
    const std::shared_ptr<ICCameraCommandGate> gate_ = std::make_shared<ICCameraCommandGate>();
    ICCameraLog log_;

    EosDeviceSessions sessions_;
    std::optional<async::Shared<QVariantMap>> connectTask_;
    QString connectTaskDevice_;
    bool connectsByItself_ = false;
    quint64 connectAttempt_ = 0; // a connection that carries an older number is cancelled
    PtpCamera ptpCamera_;        // got commands, though it may not be connected yet
    PtpCamera connection_;
    QTimer keepAliveTimer_;
    bool closingSession_ = false;
    bool isCloseUnconfirmed_ = false;
    bool recoveringSession_ = false;

    // The queue's
    std::unique_ptr<Body> body_;
    QHash<QString, std::shared_ptr<EosMemory>> memories_; // by camera

    EosLink link_; // its queue uses all of the above
    EosDiscovery discovery_;
};
