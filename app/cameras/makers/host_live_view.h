#pragma once

#include "ptp/live_audience.h"

// Asks a host for one live picture after another, for one camera at a time, as long as somebody listens.
class HostLiveView : public QObject {
    Q_OBJECT

public:
    using Fetch = std::function<QCoro::Task<QByteArray>(QString deviceKey)>;

    explicit HostLiveView(Fetch fetch);

    std::unique_ptr<LiveFrames> listen(const QString &deviceKey) { return audience_.admit(deviceKey); }
    void pause(); // while a photo is taken
    void resume();
    void end();

signals:
    void failed(); // the listeners know why

private:
    void start();
    void stop();
    QCoro::Task<> showNext(int run);

    const Fetch fetch_;
    LiveAudience audience_;
    QTimer next_;
    bool isPaused_ = false;
    int run_ = 0; // raised whenever it starts or stops: an older picture comes too late
};
