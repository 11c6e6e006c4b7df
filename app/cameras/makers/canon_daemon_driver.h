#pragma once

#include "cameras/makers/host_live_view.h"
#include "cameras/makers/sdk_host_process.h"

#include <QRect>

// A template that is drawn over a movie, and the place for the camera's picture in it.
struct MovieOverlay {
    QString templatePath;
    QSize size;
    QRect slot;
};

struct MovieAudioDevice {
    QString id, name;
};

// A Canon with a daemon of its own, which also records movies. The daemon is an outside program that talks as a maker's
// host does. No list shows this camera: whoever records movies makes the driver.
class CanonDaemonDriver : public CameraDriver {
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

    // False: the camera has refused. Throws when the microphone can't be opened.
    QCoro::Task<bool> startMovie(QString audioDevice, std::optional<MovieOverlay> overlay, bool recordsAudio);
    QCoro::Task<QByteArray> stopMovie(); // the recorded file
    QCoro::Task<double> audioLevel();    // of the microphone, 0 to 1
    QCoro::Task<QList<MovieAudioDevice>> audioDevices();

private:
    QCoro::Task<bool> ensureReady();
    QCoro::Task<SdkHostProcess::Answer> ask(QString command, QJsonObject arguments = {},
                                            std::chrono::milliseconds limit = std::chrono::seconds(10));
    QCoro::Task<QByteArray> fetchFrame();

    SdkHostProcess daemon_;
    bool isReady_ = false, showsLive_ = false;
    HostLiveView live_;
};
