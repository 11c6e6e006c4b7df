#pragma once

#include "camera_control/brand_params_model.h"
#include "camera_control/camera_settings_model.h"
#include "ui/notice_service.h"

// The settings of the camera that the devices page shows. What the camera refuses, or takes and doesn't apply, is shown
// as the camera has it, with the likely reason.
class DeviceParamsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(State state READ state NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed) // a colour temperature is being written
    Q_PROPERTY(QList<ParamRow> steps READ steps NOTIFY changed)
    Q_PROPERTY(QList<ParamRow> modes READ modes NOTIFY changed)
    Q_PROPERTY(int kelvin READ kelvin NOTIFY changed) // 0: unknown
    Q_PROPERTY(bool kelvinMode READ isKelvinMode NOTIFY changed)
    Q_PROPERTY(BrandParamsModel *brand READ brand NOTIFY changed)

public:
    enum State { NoCamera, Loading, Unreadable, Ready, Brand };
    Q_ENUM(State)

    DeviceParamsModel(const CameraControl &control, NoticeService &notices);

    void show(const QString &deviceKey); // the page's camera; empty: none
    const QString &deviceKey() const { return deviceKey_; }

    State state() const;
    bool isBusy() const { return writesKelvin_; }
    bool isLoading() const { return loading_; }
    QList<ParamRow> steps() const; // always the same ones; without choices where the camera offers none
    QList<ParamRow> modes() const;
    int kelvin() const { return int(params_.value(camera_param::kelvin).value_or(0)); }
    bool isKelvinMode() const { return params_.value(camera_param::whiteBalance) == camera_param::kelvinMode; }
    BrandParamsModel *brand() const { return brand_.get(); }
    QCoro::Task<> pauseWrites() { return queue_.writeAllAndWait(); }

    Q_INVOKABLE void load();
    Q_INVOKABLE void step(const QString &name, int index); // when the control has rested for a moment
    Q_INVOKABLE void choose(const QString &name, int index);
    Q_INVOKABLE void chooseKelvin(int kelvin);

signals:
    void changed();
    void told(const QString &status);

private:
    QCoro::Task<> loadNow(int reading);
    void schedule(const QString &name, int index, std::chrono::milliseconds pause);
    struct Change {
        QString name;
        qint64 code = 0;
        int number = 0; // among those of this setting: the newest one counts
    };
    static QCoro::Task<> writeNow(QPointer<DeviceParamsModel> self, Change change);
    static QCoro::Task<> checkNow(QPointer<DeviceParamsModel> self, Change change);
    static QCoro::Task<> writeKelvinNow(QPointer<DeviceParamsModel> self, int kelvin);
    void explain(std::optional<qint64> mode);
    void keep(const QString &name, std::optional<qint64> code);

    const CameraControl control_;
    NoticeService &notices_;
    QString deviceKey_;
    std::function<bool()> isThere_ = [] { return false; };
    CameraParams params_;
    bool loading_ = false, writesKelvin_ = false;
    int reading_ = 0; // only the newest one shows
    QHash<QString, int> changes_;
    std::unique_ptr<BrandParamsModel> brand_;
    ParamWriteQueue queue_;
};
