#pragma once

#include "camera_control/camera_params.h"
#include "camera_control/param_plan.h"
#include "cameras/camera_hub.h"

// Reads and changes the settings of the cameras. Each question and each change is a command of that very camera, in its
// turn between photos, and is answered by the camera itself.
class DeviceCenter : public QObject {
    Q_OBJECT

public:
    DeviceCenter(CameraHub &hub, CameraConfigStore &config);

    CameraHub &hub() { return hub_; }
    bool hasParams(const QString &deviceKey) const; // of its kind of camera, whatever it says now

    QCoro::Task<CameraParams> readAll(QString deviceKey);
    QCoro::Task<CameraProperty> read(QString deviceKey, QString name);

    // True once the camera has confirmed it; false when it has answered and keeps another value. Throws when it can't
    // be asked. One that took too long counts by what the camera says afterwards.
    QCoro::Task<bool> write(QString deviceKey, QString name, qint64 code);

    // What the camera has instead of a value that it didn't take, and where its mode dial stands.
    struct Kept {
        std::optional<qint64> value, mode;
    };
    QCoro::Task<Kept> readKept(QString deviceKey, QString name);

    // The same for a camera whose driver tells its settings by its maker's names; see CameraDriver::brandParams().
    QCoro::Task<QList<BrandParam>> readBrand(QString deviceKey);
    QCoro::Task<BrandParam> writeBrand(QString deviceKey, QString name, qint64 value); // as it is then

    // For a plan that ends when the camera leaves the cable, and never reaches another one.
    ParamAccess access(const QString &deviceKey);
    QCoro::Task<> applyPlan(QString deviceKey, QList<ParamStep> steps);
    QCoro::Task<> apply(QString deviceKey, QString name, qint64 code); // one of the camera's own choices, read back
    QCoro::Task<> applyKelvin(QString deviceKey, int kelvin);

    // True for as long as the camera stays on the cable from now on.
    std::function<bool()> watch(const QString &deviceKey) const;

private:
    QCoro::Task<> ask(QString deviceKey, QString command, std::chrono::milliseconds limit,
                      CameraCommandActor::Work work);
    QCoro::Task<> readAllNow(QString deviceKey, std::shared_ptr<CameraParams> params);
    QCoro::Task<> probe(QString deviceKey, QString name, std::shared_ptr<CameraParams> params);
    quint32 idOf(const QString &deviceKey, const QString &name) const;
    void rememberIso(qint64 code);

    CameraHub &hub_;
    CameraConfigStore &config_;
    std::map<QString, QHash<QString, quint32>> ids_; // by which each camera answers, where that had to be tried
    CameraList known_;
    QHash<QString, int> losses_; // how often each camera has left
};
