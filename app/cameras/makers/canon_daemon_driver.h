#pragma once

#include "cameras/core/movie_recording.h"
#include "cameras/makers/host_live_view.h"
#include "cameras/makers/sdk_host_process.h"

// A Canon with a daemon of its own, which also records movies. The daemon is an outside program that talks as a maker's
// host does. No list shows this camera: whoever records movies makes the driver.
class CanonDaemonDriver : public CameraDriver, public MovieRecording {
    Q_OBJECT

public:
    explicit CanonDaemonDriver(SdkHostProgram daemon);

    QString id() const override { return "canon_daemon"; }
    QString displayName() const override { return "Canon（录像）"; }

    QCoro::Task<CameraList> listDevices() override { return discover(); }
    QCoro::Task<CameraList> discover() override;
    QCoro::Task<> connectCamera(QString deviceKey) override;
    QCoro::Task<> rebuild(QString deviceKey) override; // throws as long as the daemon doesn't answer
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) override { return live_.listen(deviceKey); }
    QCoro::Task<> resumeLiveView(QString deviceKey) override;
    QCoro::Task<> cancelPrepare(QString deviceKey) override;
    QCoro::Task<QByteArray> capture(QString deviceKey, ShotWish wish) override;

    QCoro::Task<bool> startMovie(MovieWish wish) override; // throws when the microphone can't be opened
    QCoro::Task<QByteArray> stopMovie() override;
    QCoro::Task<double> soundLevel() override;
    QCoro::Task<QList<Microphone>> microphones() override;

private:
    QCoro::Task<bool> ensureReady();
    QCoro::Task<SdkHostProcess::Answer> ask(QString command, QJsonObject arguments = {},
                                            std::chrono::milliseconds limit = std::chrono::seconds(10));
    QCoro::Task<QByteArray> fetchFrame();

    SdkHostProcess daemon_;
    bool isReady_ = false, showsLive_ = false;
    HostLiveView live_;
};
