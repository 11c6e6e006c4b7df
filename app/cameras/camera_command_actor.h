#pragma once

#include "base/chain.h"
#include "base/single_flight.h"
#include "cameras/core/camera_driver.h"
#include "cameras/core/host_lease.h"

#include <QTimer>

// All commands to one camera, strictly one after another. A command that takes too long fails for its caller at once,
// but the next one waits until the camera is done with it. Each connection has an epoch, and whatever an older one
// answers is refused; a photo among it comes out as the driver's late one. A lost or silent camera is connected anew.
class CameraCommandActor : public QObject {
    Q_OBJECT

public:
    using Work = std::function<QCoro::Task<>()>;

    CameraCommandActor(QString deviceKey, CameraDriver &driver, HostLease &leases);

    const QString &deviceKey() const { return deviceKey_; }
    camera::LinkState state() const { return state_; }
    const QString &lastError() const { return lastError_; } // for the operator

    void setListed(const CameraDescriptor *camera); // as the list of cameras shows it now; null: it is not there

    QCoro::Task<> ensureConnected();
    QCoro::Task<> prepareCapture();

    // Two presses without an id, or with the same one, get the same photo.
    QCoro::Task<QByteArray> capture(ShotWish wish = {});

    // Whatever else the camera shall do with nothing in between, such as writing a parameter, a test shot and reading
    // again, by its driver's functions: the device page and the calibration take their turn here.
    QCoro::Task<> perform(QString name, std::chrono::milliseconds limit, Work work);

    // Builds the connection anew, in three attempts.
    QCoro::Task<> recover();

signals:
    void stateChanged(camera::LinkState state);

private:
    using Body = std::function<QCoro::Task<QByteArray>()>;
    struct Command {
        QString name;
        CommandContext context;
        std::optional<camera::CommandKind> kind;
        std::chrono::milliseconds limit;
        bool checksEpoch = true;
        bool drains = false; // waits for its outcome however long it takes
    };

    // The queue
    static QCoro::Task<QByteArray> answerless(QCoro::Task<> task);
    QCoro::Task<QByteArray> enqueue(Command command, Body body);
    QCoro::Task<> execute(Command command, Body body, std::shared_ptr<QPromise<QByteArray>> result);
    QCoro::Task<QByteArray> outcome(Command command, QFuture<QByteArray> running);
    void considerRecovery(const CameraError &error);

    // The operations
    QCoro::Task<> openSession();
    QCoro::Task<> openNow(CommandContext context);
    QCoro::Task<> warmUp();
    QCoro::Task<QByteArray> captureNow(CommandContext context, ShotWish wish);

    QCoro::Task<> recoverNow();
    QCoro::Task<> beginRecovery();
    QCoro::Task<> closeOldSession(CommandContext old);
    QCoro::Task<> followLoss();
    void onLost();
    void freeIfGone();
    void welcomeBack();
    std::chrono::milliseconds pauseAfter(int attempt) const;
    void logRecovery(const QString &result, const QString &extra = {}) const;

    void setState(camera::LinkState state);
    void checkEpoch(const CommandContext &context, const QString &command) const;
    void requireConnected(const QString &operation) const;
    CommandContext newContext() const;
    QString owner() const { return "actor:" + deviceKey_; }

    const QString deviceKey_;
    CameraDriver &driver_;
    HostLease &leases_;

    bool isListed_ = false;
    QString body_;     // the same on all roads to this camera; empty: unknown
    QString leaseKey_; // under which it is held now

    camera::LinkState state_ = camera::LinkState::disconnected;
    QString lastError_;
    int epoch_ = 0;
    std::optional<CameraConnection> connection_;
    async::Chain queue_;
    SingleFlight<void> connecting_, recovering_;
    SingleFlight<QByteArray> shot_;
    QString shotId_;
    bool shotIsOverdue_ = false; // its caller has gone, but the camera still works on it

    bool awaitsDevice_ = false; // it left the cable
};
