#pragma once

#include "cameras/core/live_listeners.h"

#include <QTimer>

// Asks a host for one live picture after another, for one camera at a time, as long as somebody listens.
class HostLiveView : public QObject {
    Q_OBJECT

public:
    using Fetch = std::function<QCoro::Task<QByteArray>(QString deviceKey)>;

    explicit HostLiveView(Fetch fetch);

    std::unique_ptr<LiveFrames> listen(const QString &deviceKey); // who listened to another camera has to give way
    void pause();                                                 // while a photo is taken
    void resume();
    void end();

signals:
    void failed(); // the listeners know why

private:
    void start();
    void stop();
    QCoro::Task<> showNext(int run);

    const Fetch fetch_;
    LiveListeners listeners_;
    QString deviceKey_;
    QTimer next_;
    bool isPaused_ = false, isRunning_ = false;
    int run_ = 0; // raised whenever it starts or stops: an older picture comes too late
};
