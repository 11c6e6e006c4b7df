#pragma once

#include "platform/serial_queue/serial_queue.h"
#include "ptp/ptp_session.h"

#include <QCoroFuture>
#include <QPromise>

// Works with one PTP camera at a time, on a thread of its own and in plain blocking code. Live pictures are fetched
// between what it is asked for. Its end, like that of each camera's turn, leaves the camera free.
class NativePtpWorker {
public:
    using Connect = std::function<std::unique_ptr<PtpTransport>(const std::stop_token &stop)>;

    // For a file without a JPEG, which its camera has no longer.
    using KeepFile = std::function<void(const QString &name, const QByteArray &file)>;

    // Called on the worker's thread.
    struct Events {
        std::function<void(const QByteArray &jpeg)> frame;
        std::function<void(const Problem &problem)> liveViewFailed;
        std::function<void(const QString &key, const QString &shotId, const QByteArray &photo)> photoCameLate;
        KeepFile keepFile = [](auto &, auto &) {};
    };

    explicit NativePtpWorker(Events events);
    ~NativePtpWorker();

    // Any thread: whatever the camera does now ends at once, and nothing new begins before open().
    void interrupt();
    // Any thread: the shot was given up, and must not fire any more.
    void takeBack(const QString &shotId);

    // Runs one of the following on the worker's thread.
    template <class Work>
    QCoro::Task<std::invoke_result_t<Work, NativePtpWorker &>> run(Work work) {
        using Result = std::invoke_result_t<Work, NativePtpWorker &>;
        const auto promise = std::make_shared<QPromise<Result>>();
        promise->start();
        QFuture<Result> result = promise->future();
        queue_.post([this, work = std::move(work), promise] {
            try {
                if constexpr (std::is_void_v<Result>)
                    work(*this);
                else
                    promise->addResult(work(*this));
            } catch (...) {
                promise->setException(std::current_exception());
            }
            promise->finish();
        });
        co_return co_await result;
    }

    void open(const QString &key, const Connect &connect);
    void close();
    void startLiveView();
    void stopLiveView();
    bool autoFocus();
    QByteArray capture(const QString &shotId, PtpSession::Limit limit = std::chrono::seconds(25));
    const PtpDeviceInfo &info() const { return camera().info(); }
    PtpPropDesc property(uint16_t code) { return camera().property(code); }
    void setProperty(uint16_t code, int64_t value) { camera().setProperty(code, value); }

private:
    PtpSession &camera() const; // throws when none is open
    void pullFrame(int turn);
    void showLive();
    void resumeLiveView();     // after a shot
    void lookForPhotosLater(); // those that no shot waits for
    void lookForPhotos();
    void deliverOwedPhoto();
    bool owesPhoto() const { return owed_ && owed_->key == key_; } // the camera that is open
    void keepFound(const PtpBytes &photo);
    bool isTakenBack(const QString &shotId);

    const Events events_;
    std::mutex mutex_; // of the next three
    std::stop_source stop_;
    bool isEnding_ = false;
    QString takenBack_;

    // Only on the queue from here on.
    QString key_;
    PtpSession::Opened camera_;
    bool isLiveWanted_ = false;
    int liveTurn_ = 0; // another one for each start of the live view
    std::chrono::steady_clock::time_point lastFrameAt_;

    // A shot whose photo hasn't come, though the shutter was pressed. The camera may even have been unplugged since.
    struct Owed {
        QString key, shotId;
        std::string serial;       // its body's own: a spare one on the same cable may have the same key
        PtpSession::Known before; // what lay in the camera
        std::chrono::steady_clock::time_point since;
    };
    std::optional<Owed> owed_;
    bool isLooking_ = false; // for photos, again and again
    SerialQueue queue_;
};
