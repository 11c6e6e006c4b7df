#pragma once

#include "base/chain.h"
#include "cameras/camera_host.h"
#include "cameras/core/host_lease.h"

struct CameraTimeouts {
    std::chrono::milliseconds open{8000}, close{5000}, previewStart{8000}, previewStop{5000}, prepare{15000},
        capture{45000}, rebuild{10000}, retry{500};
};

// All commands to one camera, strictly one after another. A command that takes too long fails for its caller at once,
// but the next one waits until the camera is done with it. Each connection has an epoch, and whatever an older one
// answers is refused. A lost or silent camera is connected anew.
class CameraCommandActor : public QObject {
    Q_OBJECT

public:
    CameraCommandActor(QString deviceKey, std::unique_ptr<CameraHost> host, HostLease &leases,
                       CameraTimeouts timeouts = {});

    const QString &deviceKey() const { return deviceKey_; }
    camera::LinkState state() const { return state_; }
    const QString &lastError() const { return lastError_; } // for the operator

    QCoro::Task<> ensureConnected();
    QCoro::Task<> startPreview(); // ends with the first picture
    QCoro::Task<> stopPreview();
    QCoro::Task<> prepareCapture();

    // Two presses without an id, or with the same one, get the same photo.
    QCoro::Task<QByteArray> capture(QString triggerId = {});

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
    QCoro::Task<QByteArray> startPreviewNow(CommandContext context, int preview);
    QCoro::Task<QByteArray> stopPreviewNow(CommandContext context);
    QCoro::Task<QByteArray> captureNow(CommandContext context, bool hadPreview);
    QCoro::Task<> restorePreview();
    void endPreview();
    void previewEnded(const QString &problem);
    void settleFirstFrame(const std::exception_ptr &problem = {});

    QCoro::Task<> recoverNow();
    QCoro::Task<> beginRecovery();
    QCoro::Task<> closeOldSession(CommandContext old);
    QCoro::Task<> followLoss();
    void onLost(const CameraError &error);
    void reconnectWhenPresent();
    QCoro::Task<> reconnect();
    std::chrono::milliseconds pauseAfter(int attempt) const;
    void logRecovery(const QString &result, const QString &extra = {}) const;

    void setState(camera::LinkState state);
    void checkEpoch(const CommandContext &context, const QString &command) const;
    CommandContext newContext() const;
    CameraError refusal(const QString &operation) const;
    QString owner() const { return "actor:" + deviceKey_; }

    const QString deviceKey_;
    const std::unique_ptr<CameraHost> host_;
    HostLease &leases_;
    const CameraTimeouts timeouts_;

    camera::LinkState state_ = camera::LinkState::disconnected;
    QString lastError_;
    int epoch_ = 0;
    std::optional<CameraConnection> connection_;
    async::Chain queue_;
    SingleFlight<void> connecting_, recovering_, startingPreview_;
    SingleFlight<QByteArray> shot_;
    QString shotId_;

    std::unique_ptr<LiveFrames> frames_;
    int preview_ = 0; // raised at each start and end of the live view
    std::shared_ptr<QPromise<void>> firstFrame_;

    // After the camera left: it is connected again as soon as it is back.
    bool awaitsDevice_ = false;
    bool restoresPreview_ = false;
    int attempts_ = 0;
    QTimer retry_;
};
