#pragma once

#include "base/async.h"

#include <QCoreApplication>

// Waits for work on a disk that may hang, and which goes on in any case. A program that is ending has some seconds
// left: the last of them are for the other disk, or the photo would be lost.
template <class T>
QCoro::Task<T> whileDiskAnswers(QCoro::Task<T> work, std::chrono::milliseconds patience) {
    const async::Shared<T> shared(std::move(work));
    QFuture<T> result = shared.future();
    QTimer timer;
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, &timer, [&timer] {
        constexpr std::chrono::milliseconds last{4000};
        timer.start(std::min(timer.remainingTimeAsDuration(), last));
    });
    timer.start(patience);
    auto waiting = async::endsOrFires(result, timer);
    co_await waiting;
    if (!result.isFinished()) throw async::TimedOut("磁盘没有响应");
    co_return co_await result;
}
