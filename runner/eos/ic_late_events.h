#pragma once

#include <QByteArray>
#include <QList>
#include <mutex>

// The camera tells each event once. When its answer comes after our patience has ended, it waits here, since it may
// announce a photo. Any thread.
class ICLateEvents {
public:
    void add(const QByteArray &dataset) {
        const std::lock_guard lock(mutex_);
        datasets_ << dataset;
    }
    QList<QByteArray> take() {
        const std::lock_guard lock(mutex_);
        return std::exchange(datasets_, {});
    }

private:
    std::mutex mutex_;
    QList<QByteArray> datasets_;
};
