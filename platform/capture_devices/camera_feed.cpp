/*
 * Shares one camera among several users by counting them, and switches it off with the last.
 * Pictures enter through deliver() on the device's thread, are kept under the mutex and reach the
 * GUI thread through a queued announce(). That call ends the waiting start() and winds up the
 * timer that reports three seconds of silence.
 */
#include "platform/capture_devices/camera_feed.h"

using namespace std::chrono_literals;

CameraFeed::CameraFeed(CaptureDevice device) : device_(std::move(device)) {
    silence_.setSingleShot(true);
    silence_.setInterval(3s);
    connect(&silence_, &QTimer::timeout, this, [this] { interrupt("摄像头没有画面"); });
}

static QCoro::Task<QString> outcome(QFuture<QString> opening) { co_return co_await opening; }

// The caller counts as a user while it waits, so nobody else's stop() switches the device off
// meanwhile. A failed start gives this up through stop().
QCoro::Task<> CameraFeed::start() {
    ++users_;
    if (hasPicture_) co_return;
    if (!opening_) {
        opening_ = std::make_shared<QPromise<QString>>();
        opening_->start();
        switchOn();
    }
    auto opening = async::withTimeout(outcome(opening_->future()), 8s);
    QString problem;
    try {
        problem = co_await opening;
    } catch (const async::TimedOut &) {
        problem = "摄像头没有画面";
    }
    if (problem.isEmpty()) co_return;
    stop();
    throw std::runtime_error(problem.toStdString());
}

void CameraFeed::stop() {
    if (users_ < 1 || --users_ > 0) return;
    settle("摄像头已停止");
    hasPicture_ = false;
    silence_.stop();
    switchOff();
    {
        const QMutexLocker lock(&mutex_);
        newest_ = {};
    }
    emit stopped();
}

QImage CameraFeed::picture() const {
    const QMutexLocker lock(&mutex_);
    return newest_;
}

std::chrono::steady_clock::time_point CameraFeed::pictureTime() const {
    const QMutexLocker lock(&mutex_);
    return newestTime_;
}

void CameraFeed::deliver(const QImage &picture) {
    {
        const QMutexLocker lock(&mutex_);
        newest_ = picture;
        newestTime_ = std::chrono::steady_clock::now();
        // One announcement is queued at a time: if three pictures come before the GUI thread gets
        // to it, it hears once and finds the third.
        if (std::exchange(announced_, true)) return;
    }
    QMetaObject::invokeMethod(this, &CameraFeed::announce, Qt::QueuedConnection);
}

void CameraFeed::announce() {
    {
        const QMutexLocker lock(&mutex_);
        announced_ = false;
        if (newest_.isNull()) return;
    }
    if (users_ < 1) return;
    silence_.start();
    // Must be worked out before settle() clears `opening_`: the first picture of a start is no
    // return after an interruption.
    const bool isBack = !std::exchange(hasPicture_, true) && !opening_;
    settle({});
    if (isBack) emit resumed();
    emit pictureArrived();
}

void CameraFeed::fail(const QString &reason) {
    const auto tell = [this, reason] {
        if (opening_) return settle(reason);
        interrupt(reason);
    };
    QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
}

void CameraFeed::interrupt(const QString &reason) {
    silence_.stop();
    if (std::exchange(hasPicture_, false)) emit interrupted(reason);
}

void CameraFeed::settle(const QString &problem) {
    // Taking the promise away first lets each opening be answered once; later calls find nothing
    // and return.
    const auto opening = std::exchange(opening_, nullptr);
    if (!opening) return;
    opening->addResult(problem);
    opening->finish();
}
