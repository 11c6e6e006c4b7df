#pragma once

#include "base/once.h"
#include "base/queued_file_writer.h"
#include "cameras/core/camera_types.h"

// The camera settings that survive a restart, as they lie in camera.cfg. Some have no more use, such as
// `useActorSession`, but the file keeps them.
struct CameraConfig {
    qint64 configNo = 0;
    QString cameraName; // of the camera that took photos last
    bool autoIso = false;
    qint64 photoRotation = 0; // degrees
    qint64 evAfMode = 0;
    qint64 capIso = 0;
    bool previewMirrored = false;
    bool saveToCard = true;
    QString photoSavePath;
    bool takingPhotoTurnOffLiveView = false;
    bool useActorSession = false;
    QString cameraId, cameraBody; // of the camera that the operator has chosen
    QString cardBody;             // of the camera whose test shot has reached its card and this computer

    bool operator==(const CameraConfig &) const = default;
};

QByteArray toJson(const CameraConfig &config);
std::optional<CameraConfig> cameraConfigFromJson(const QByteArray &json); // nothing if any value has a wrong type

// The camera that a session uses: the asked one, else by kind. Of one kind it is the one that the operator has chosen,
// else one with the name of the last; a webcam with another name is not taken.
const CameraDescriptor *pickSessionCamera(const CameraList &cameras, const QString &preferredId,
                                          const CameraConfig &config);

// Owns camera.cfg. A file that can't be read is kept aside, and never written over with defaults.
class CameraConfigStore : public QObject {
    Q_OBJECT

public:
    CameraConfigStore(QString path, QueuedFileWriter &writer) : path_(std::move(path)), writer_(writer) {}

    const CameraConfig &current() const { return current_; }
    QCoro::Task<CameraConfig> load(); // reads the file once; everybody who asks meanwhile waits for it

    // Saves all that `edit` changes. When that can't be written, the old values stand, and this throws.
    QCoro::Task<> change(std::function<void(CameraConfig &)> edit);

signals:
    void changed();

private:
    QCoro::Task<> changeNow(std::function<void(CameraConfig &)> edit);
    QCoro::Task<> read();

    QString path_;
    QueuedFileWriter &writer_;
    CameraConfig current_;
    async::Once loading_;
    async::Chain changes_;
};
