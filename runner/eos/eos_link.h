#pragma once

#include "base/async.h"
#include "platform/ptp_cameras/ptp_camera_device.h"
#include "platform/ptp_usb/ptp_container.h"
#include "platform/serial_queue/serial_queue.h"
#include "runner/eos/eos_clock.h"
#include "runner/eos/ic_camera_command_gate.h"
#include "runner/eos/ic_camera_log.h"
#include "runner/eos/ic_late_events.h"
#include "runner/eos/ic_ptp_error.h"

// The one road to the camera: a queue whose work sends PTP commands and blocks until they are answered. Each piece of
// work belongs to the epoch in which it was posted, and is dropped, or finds its commands refused, when that is over.
class EosLink {
public:
    struct Reply {
        quint16 code = 0;
        QByteArray data = {};
        bool wasSent = false; // the camera got the command, whatever became of the answer
        bool ok() const { return code == PtpCode::Ok; }
    };
    // Called on the GUI thread, and only while the epoch lasts.
    struct Events {
        std::function<void(quint16 operation)> timedOut;
        std::function<void(const PtpCamera &camera)> sessionForgotten; // by the camera alone
    };

    // Cameras are called on the thread of `gui`.
    EosLink(QObject &gui, std::shared_ptr<ICCameraCommandGate> gate, ICCameraLog &log, EosClock clock, Events events);

    // Any thread.
    void post(std::function<void()> work, double after = 0);
    template <class Work>
    auto run(Work work) -> QCoro::Task<std::invoke_result_t<Work>>;           // throws ICCancelled when it was dropped
    void postAlways(SerialQueue::Work work) { queue_.post(std::move(work)); } // whatever became of the epoch
    void onGui(std::function<void()> work); // dropped as well, when the epoch is over by then
    void log(const QString &message) { log_.write(message, gate_->generation()); }
    std::atomic<bool> isShooting = false;

    // From here on only in work on the queue.
    void setCamera(const PtpCamera &camera); // null: commands go nowhere
    Reply send(quint16 operation, const QList<quint32> &parameters, double timeout, const QByteArray &dataOut = {});
    // For what a shot needs: a camera that focuses or still writes is busy for a moment, which is no refusal.
    Reply sendWhenFree(quint16 operation, const QList<quint32> &parameters, double timeout,
                       const QByteArray &dataOut = {});
    Reply write(quint16 property, quint32 value, double timeout);
    static void require(quint16 code, const QString &operation);
    bool isCurrent() const { return epoch_ == gate_->generation(); } // the work's epoch lasts
    bool isAlive() const { return isCurrent() && !gate_->quarantined(); }
    void requireAlive() const;
    quint64 epoch() const { return *epoch_; }
    QList<QByteArray> takeLateEvents() { return lateEvents_->take(); }

    const EosClock clock;
    bool hasShownFrames = false;         // since it has this camera
    std::optional<double> longestAnswer; // in seconds, for commands that would wait longer

private:
    bool runIn(quint64 epoch, const std::function<void()> &work);
    void logCommand(quint16 operation, quint16 code, const QString &timing);

    QObject &gui_;
    const std::shared_ptr<ICCameraCommandGate> gate_;
    ICCameraLog &log_;
    const Events events_;
    const std::shared_ptr<ICLateEvents> lateEvents_ = std::make_shared<ICLateEvents>();
    PtpCamera camera_;
    std::optional<quint64> epoch_; // of the running work
    int loggedEmptyFrames_ = 0;

    SerialQueue queue_; // last: its work uses all the rest
};

template <class Work>
auto EosLink::run(Work work) -> QCoro::Task<std::invoke_result_t<Work>> {
    using Result = std::invoke_result_t<Work>;
    const auto promise = std::make_shared<QPromise<Result>>();
    promise->start();
    QFuture<Result> result = promise->future();
    queue_.post([this, promise, work = std::move(work), epoch = gate_->generation()] {
        try {
            const bool ran = runIn(epoch, [&] {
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
