/*
 * Holds the state of the panel for one camera, which is given at construction and never exchanged.
 * Choices pass from choose() or chooseKelvin() through schedule() into queue_, and applyNow()
 * brings the result back. rowsChanged() announces the rows and the colour temperature, changed()
 * the status and the flags, so a new value in params_ or pending_ needs updateRows() to be seen.
 * With a brand model reload() does nothing, as that model takes the place of the rows.
 */
#pragma once

#include "camera_control/brand_params_model.h"
#include "camera_control/param_row.h"
#include "camera_control/param_write_queue.h"
#include "camera_control/scene_calibration.h"
#include "cameras/live_cameras.h"

// The services that whoever adjusts a camera needs.
struct CameraControl {
    // Only references: copies of the struct share these services, which must outlive each model
    // that holds one.
    DeviceCenter &center;
    LiveCameras &live;
    BeautySettings &beauty;
    const LocaleService &locale;
};

// The panel beside the live picture: what the camera is set to, and its changes, each confirmed by the camera.
class CameraSettingsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString cameraName READ cameraName CONSTANT)
    Q_PROPERTY(bool connected READ isConnected NOTIFY changed)
    Q_PROPERTY(bool reading READ isReading NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)
    Q_PROPERTY(bool idle READ isIdle NOTIFY changed) // the panel may be closed
    Q_PROPERTY(bool hasParams READ hasParams CONSTANT)
    Q_PROPERTY(bool readOk READ isReadOk NOTIFY changed)
    Q_PROPERTY(QString status READ status NOTIFY changed)
    Q_PROPERTY(QList<ParamRow> rows READ rows NOTIFY rowsChanged)
    Q_PROPERTY(int kelvin READ kelvin NOTIFY rowsChanged) // 0: unknown
    Q_PROPERTY(bool kelvinMode READ isKelvinMode NOTIFY rowsChanged)
    Q_PROPERTY(bool canBrighten READ canBrighten CONSTANT)
    Q_PROPERTY(bool brightened READ isBrightened NOTIFY changed)
    Q_PROPERTY(SceneCalibration *calibration READ calibration CONSTANT)
    Q_PROPERTY(BrandParamsModel *brand READ brand CONSTANT) // in place of all else; null: its driver has no such words

public:
    CameraSettingsModel(const CameraControl &control, QString deviceKey);

    QString cameraName() const { return cameraName_; }
    bool isConnected() const { return connected_; }
    bool isReading() const { return reading_; }
    // A change still waiting in the queue doesn't count here, so further choices can be made, but
    // it does count for isIdle(). During the 450 ms after choose(), an otherwise quiet panel is
    // neither busy nor idle.
    bool isBusy() const { return reading_ || applying_ || calibration_.stage() != SceneCalibration::Idle; }
    bool isIdle() const { return !isBusy() && pending_.isEmpty(); }
    bool hasParams() const { return control_.center.hasParams(deviceKey_); }
    bool isReadOk() const { return params_ && params_->isAvailable(); }
    const QString &status() const { return status_; }
    const QList<ParamRow> &rows() const { return rows_; }
    int kelvin() const;
    bool isKelvinMode() const;
    bool canBrighten() const { return control_.live.kindOf(deviceKey_) == LiveCameras::Frames; }
    bool isBrightened() const { return control_.live.bright().isOn(deviceKey_); }
    SceneCalibration *calibration() { return &calibration_; }
    BrandParamsModel *brand() const { return brand_.get(); }

    Q_INVOKABLE void reload();
    Q_INVOKABLE void choose(const QString &name, int index);
    Q_INVOKABLE void chooseKelvin(int kelvin);
    Q_INVOKABLE void brighten(bool on);
    Q_INVOKABLE void calibrate();

signals:
    void changed();
    void rowsChanged();

private:
    using Write = std::function<QCoro::Task<>()>;
    QCoro::Task<> readNow();
    void schedule(const QString &name, std::optional<qint64> code, const Write &write);
    // Static with a QPointer, as the write may end after the model is deleted.
    static QCoro::Task<> applyNow(QPointer<CameraSettingsModel> self, QString name, int number, Write write);
    void lose();
    void updateRows();
    void say(const QString &status);

    const CameraControl control_;
    // Declared before isThere_ and brand_, which the constructor makes from the key; members are
    // initialised in the order of their declaration.
    const QString deviceKey_, cameraName_;
    const std::function<bool()> isThere_;
    const std::unique_ptr<BrandParamsModel> brand_;
    bool connected_ = true, reading_ = false, applying_ = false;
    int readings_ = 0; // only the newest one shows
    QString status_;
    // Empty until a reading has succeeded, and again once the camera is gone.
    std::optional<CameraParams> params_;
    struct Change {
        int number = 0;
        std::optional<qint64> code; // what is shown meanwhile
    };
    QHash<QString, Change> pending_; // on their way, the newest of each setting
    // Counts the changes of all settings together, from 1; the 0 of a default Change matches none
    // of them.
    int lastChange_ = 0;
    QList<ParamRow> rows_;
    SceneCalibration calibration_;
    ParamWriteQueue queue_;
};
