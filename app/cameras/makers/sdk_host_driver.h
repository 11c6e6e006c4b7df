#pragma once

#include "base/chain.h"
#include "base/single_flight.h"
#include "cameras/core/maker_claims.h"
#include "cameras/makers/host_live_view.h"
#include "cameras/makers/sdk_host_package.h"
#include "platform/usb_bus/usb_bus.h"

#include <QTimer>

struct SdkHostLimits { // for an answer of the host
    std::chrono::milliseconds usual{10'000}, photo{45'000};
};

// One maker's cameras by the maker's own software. Its host serves one camera at a time, and runs only while such a
// camera is plugged in, which this looks for every 3 s. The shutter fires once for each capture(): when its photo never
// comes, nobody may shoot until a person has looked and refreshed the device.
class SdkHostDriver : public CameraDriver, public BrandParamAccess {
    Q_OBJECT

public:
    using UsbDevices = std::function<std::vector<UsbDevice>()>; // that are plugged in now; called in a worker

    SdkHostDriver(const SdkHostPackage &package, MakerClaims &claims, UsbDevices usbDevices, SdkHostLimits limits = {});

    const SdkMaker &maker() const { return package_.maker(); }

    // Whether the maker's software drives this device, or may turn out to do so. Others may have what it can't.
    bool mayHave(const UsbDevice &device) const;

    QString id() const override { return package_.maker().key() + "_sdk"; }
    QString displayName() const override { return package_.maker().name + "（官方SDK）"; }
    CameraTimeouts timeouts() const override;

    QCoro::Task<CameraList> listDevices() override;
    QCoro::Task<CameraList> discover() override; // also what a person does about a photo that never came

    QCoro::Task<> connectCamera(QString deviceKey) override;
    QCoro::Task<> disconnectCamera(QString deviceKey) override;
    QCoro::Task<> rebuild(QString deviceKey) override;
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &deviceKey) override;
    QCoro::Task<> prepareCapture(QString deviceKey) override;
    QCoro::Task<QByteArray> capture(QString deviceKey, ShotWish wish) override;

    BrandParamAccess *brandParams() override { return this; }
    QCoro::Task<QList<BrandParam>> parameters(QString deviceKey) override;
    QCoro::Task<BrandParam> setParameter(QString deviceKey, QString name, qint64 value) override;

signals:
    void packageRefused(const QString &reason); // once; nothing of it runs
    void bodiesDecided();                       // mayHave() may answer otherwise

private:
    using Answer = SdkHostProcess::Answer;
    using Bodies = std::vector<UsbDevice>;

    QCoro::Task<Answer> ask(QString command, QJsonObject parameters = {});
    QCoro::Task<Answer> askAbout(QString deviceKey, QString command, QJsonObject parameters = {});
    void forgetHost();
    QCoro::Task<> leaveHost();

    QCoro::Task<> validated();
    QCoro::Task<> search();
    QCoro::Task<> searchNow();
    QCoro::Task<> askForCameras();
    CameraList readCameras(const QJsonObject &answer) const;
    void setList(const CameraList &cameras);
    QCoro::Task<> openNow(QString deviceKey);

    QCoro::Task<QByteArray> fetchFrame(QString deviceKey);
    void note(const QString &line) const;

    const SdkHostPackage package_;
    MakerClaims &claims_;
    const UsbDevices usbDevices_;
    const SdkHostLimits limits_;
    SdkHostProcess host_;
    std::optional<async::Shared<void>> validation_; // its outcome holds until the booth starts anew

    QTimer searching_;
    async::Chain turns_; // searching and opening
    Bodies bodies_;      // on the bus
    CameraList devices_;
    Bodies asked_, own_;       // what the host was asked about, and what of it is in its list
    QDeadlineTimer asksAgain_; // though it has had none of them

    // What the host knows and has. All of it is gone when the host ends.
    MakerClaims::Claim claim_;
    bool knowsCameras_ = false;
    QString openDevice_;
    std::optional<UsbDevice> openBody_; // nothing: unknown which one of several
    bool sendsFrames_ = false;

    enum class Shot { None, Opening, Sent, Unconfirmed } shot_ = Shot::None;

    HostLiveView live_;
};
