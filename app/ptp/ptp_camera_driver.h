#pragma once

#include "base/single_flight.h"
#include "cameras/core/camera_op_log.h"
#include "ptp/live_audience.h"
#include "ptp/native_ptp_worker.h"

#include <atomic>

// Works with one PTP camera at a time, whatever road leads to it. Which ones there are is for the driver of that road.
class PtpCameraDriver : public CameraDriver, public BrandParamAccess {
    Q_OBJECT

public:
    PtpCameraDriver();

    // Before the first camera is connected. It may block.
    void setKeepFile(NativePtpWorker::KeepFile keep) { keepFile_ = std::move(keep); }

    CameraTimeouts timeouts() const override;
    QCoro::Task<> connectCamera(QString deviceKey) override;
    QCoro::Task<> disconnectCamera(QString deviceKey) override;
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) override { return audience_.admit(deviceKey); }
    QCoro::Task<QByteArray> capture(QString deviceKey, ShotWish wish) override;
    QCoro::Task<> takeBack(QString deviceKey, QString shotId) override;
    QCoro::Task<> prepareCapture(QString deviceKey) override;

    // Canon's bodies number their settings as the callers do; those of others have words of their own.
    bool hasParamAccess(const QString &deviceKey) const override { return isCanon(deviceKey); }
    QCoro::Task<CameraProperty> getProperty(QString deviceKey, quint32 code) override;
    QCoro::Task<> setProperty(QString deviceKey, quint32 code, qint64 value) override;
    BrandParamAccess *brandParams() override { return this; }
    QCoro::Task<QList<BrandParam>> parameters(QString deviceKey) override;
    QCoro::Task<BrandParam> setParameter(QString deviceKey, QString name, qint64 value) override;

protected:
    virtual bool isCanon(const QString &deviceKey) const = 0;
    // How the worker gets to this camera. Throws when there is none.
    virtual NativePtpWorker::Connect roadTo(const QString &deviceKey) = 0;
    // What it says of itself, once it is connected.
    virtual void learn(const QString & /*deviceKey*/, const PtpDeviceInfo & /*info*/) {}

    bool isUsing(const QString &deviceKey) const;
    bool isConnecting() const { return connecting_.isRunning(); }
    void lose(const QString &deviceKey);
    QCoro::Task<> left(); // ends when the worker has let go of a camera that was lost
    void note(const QString &line) const {
        qInfo().noquote() << '[' + QString(metaObject()->className()) + ']' << line;
    }

    template <class Work>
    QCoro::Task<std::invoke_result_t<Work, NativePtpWorker &>> ask(QString step, Work work);

private:
    QCoro::Task<> connectNow(QString deviceKey);
    QCoro::Task<> showLive(QString deviceKey);
    void endLiveView(const Problem &problem);
    void letGo();
    NativePtpWorker::Events workerEvents();

    LiveAudience audience_;
    SingleFlight<void> connecting_;
    QString connectingKey_, connectedKey_;
    bool isShooting_ = false;
    std::atomic<int> framesOnTheWay_ = 0;
    NativePtpWorker::KeepFile keepFile_ = [](auto &, auto &) {};
    NativePtpWorker worker_; // ends first
};

// A camera that fell silent is connected anew by whoever commands it.
template <class Work>
QCoro::Task<std::invoke_result_t<Work, NativePtpWorker &>> PtpCameraDriver::ask(QString step, Work work) {
    std::optional<Problem> problem;
    auto running = worker_.run(std::move(work));
    try {
        co_return co_await running;
    } catch (const Problem &failure) {
        problem = failure;
    }
    if (problem->code() != PtpProblem::silent) throw Problem(*problem);
    if (!connectedKey_.isEmpty()) lose(QString(connectedKey_));
    throw CameraError(problem->code(), camera::ErrorKind::connectionLost, step, true, problem->text());
}
