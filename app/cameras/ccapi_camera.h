#pragma once

#include "base/chain.h"
#include "cameras/ccapi_live_view.h"

#include <QDeadlineTimer>

// One Canon body on the Wi-Fi: what is known of it, its live picture, its photos and its settings.
class CcapiCamera : public QObject {
    Q_OBJECT

public:
    // `patience`: so long a shot waits for the camera to send its photo.
    CcapiCamera(HttpClient &http, const QString &deviceKey, const QString &host, int port,
                std::chrono::milliseconds patience);

    const std::optional<CameraDescriptor> &listed() const { return listed_; } // nothing: it doesn't answer
    const QString &deviceKey() const { return deviceKey_; }
    bool isBusy() const { return isBusy_; }
    QCoro::Task<bool> look(); // asks it anew; true: it isn't as it was
    QCoro::Task<> requireAnswer();

    CcapiLiveView &liveView() { return liveView_; }
    QCoro::Task<QByteArray> capture(ShotWish wish);

    QCoro::Task<BrandParam> readSetting(quint32 code); // -1: a value without a code of ours
    QCoro::Task<> writeSetting(quint32 code, qint64 value);

signals:
    void photoCameLate(const LatePhoto &photo);

private:
    // A shot that has been fired, as far as we know, and whose photo the camera hasn't told of.
    struct Missing {
        QString shotId;
        QDeadlineTimer given{std::chrono::minutes(10)}; // what comes after that is none of ours
    };
    // A photo that lies in the camera. It is fetched when nobody wants to shoot.
    struct Late {
        QString shotId, path;
    };

    QCoro::Task<QByteArray> captureNow(ShotWish wish);
    QCoro::Task<QStringList> newPhotos();
    QCoro::Task<QByteArray> readPhoto(QString path, std::chrono::milliseconds limit, std::stop_token stop = {});
    QCoro::Task<> findMissing();
    QCoro::Task<> fetchLate();
    QCoro::Task<> fire(QString shotId);
    QCoro::Task<QString> awaitPhoto();

    const QString deviceKey_;
    const std::chrono::milliseconds patience_;
    CcapiClient client_;
    CcapiLiveView liveView_{client_, deviceKey_};
    std::optional<CameraDescriptor> listed_;
    async::Chain photos_; // whatever hears what the camera has taken
    std::optional<Missing> missing_;
    QList<Late> late_;
    std::stop_source fetching_; // of late ones, until the next shot
    bool isBusy_ = false;       // with photos
};
