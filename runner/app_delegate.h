#pragma once

#include "base/async.h"
#include "platform/channel/channels.h"
#include "platform/played_video/played_video.h"
#include "platform/ptp_cameras/ptp_ports.h"
#include "runner/camera_method_bridge/camera_method_bridge.h"
#include "runner/eos/eos_cameras.h"
#include "runner/printing/printer_channel.h"
#include "runner/video/desktop_video_recorder_plugin.h"
#include "runner/webcam/webcams.h"

// Makes the machine's services, each of which sets its handlers on the channels, and releases the devices before the
// program ends.
//
// A service comes from its own room (runner_eos, runner_webcam, runner_video, runner_printing) as a class that takes
// the channels. It stands here as a member; if it holds a device, its release() is added to releaseDevices(). With
// `simulatedCameras` a person has asked for scripted devices in place of the real ones: their names go into simulated_,
// for the log.
class AppDelegate : public QObject {
    Q_OBJECT

public:
    AppDelegate(Channels &channels, const QString &dataFolder, const std::optional<QStringList> &simulatedCameras);

    CaptureDevices &webcams() { return *captureDevices_; } // the application opens them, too
    PtpPorts &usbCameras() { return *usbCameras_; }        // for those that the runner doesn't drive

    void tellWhatIsSimulated() const;

    // Ends the program when the devices are released, after 3 s at the latest. Asking twice changes nothing.
    void terminate();

private:
    QCoro::Task<> releaseDevices();

    QStringList simulated_;
    const std::shared_ptr<const PlayedVideo> playedVideo_; // in front of simulated devices; may be null
    PrinterChannel printing_;
    EosCameras eos_;
    const std::unique_ptr<PtpPorts> usbCameras_;
    const std::unique_ptr<CaptureDevices> captureDevices_;
    Webcams webcams_;
    const std::unique_ptr<Microphones> microphones_;
    DesktopVideoRecorderPlugin videos_;
    CameraMethodBridge cameraMethods_;
    bool terminating_ = false;
};
