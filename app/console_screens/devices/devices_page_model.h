/*
 * Gives a QML page the cameras and printers, the camera whose picture and settings are shown, and
 * sub-models for settings, calibration and Wi-Fi cameras. The shown camera has one source, the key
 * held by params_: cameraId(), canBrighten() and isBrightened() go by it. Two signals split the
 * news: devicesChanged covers the lists and what depends on the shown camera, changed covers the
 * scan, the busy state, the status text and the brightening. The sub-models are plain members, so
 * the pointers given to QML end with this object.
 */
#pragma once

#include "camera_control/device_params_model.h"
#include "console_screens/devices/wifi_camera_model.h"
#include "core/navigator.h"
#include "core/page_handle.h"
#include "printing/printer_list.h"

// A fact on a device's card.
struct DeviceFact {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString icon MEMBER icon)
    Q_PROPERTY(QString label MEMBER label)
    Q_PROPERTY(QString value MEMBER value)

public:
    QString icon, label, value;
    // Also makes a QList<DeviceFact> comparable, which the comparison of DeviceEntry below needs.
    bool operator==(const DeviceFact &) const = default;
};

// A camera or a printer as its card shows it.
struct DeviceEntry {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString maker MEMBER maker)
    Q_PROPERTY(QString kind MEMBER kind)
    Q_PROPERTY(int status MEMBER status) // a DeviceStatusCard.Status
    Q_PROPERTY(QList<DeviceFact> facts MEMBER facts)

public:
    QString id, name, maker, kind;
    int status = 0;
    QList<DeviceFact> facts;
    // Goes member by member, facts included: the same facts in another order make two entries
    // unequal.
    bool operator==(const DeviceEntry &) const = default;
};

// The booth's cameras and printers as they are now, the live picture of one camera, and its settings.
class DevicesPageModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QList<DeviceEntry> cameras READ cameras NOTIFY devicesChanged)
    Q_PROPERTY(QList<DeviceEntry> printers READ printers NOTIFY devicesChanged)
    Q_PROPERTY(bool scanning READ isScanning NOTIFY changed)
    Q_PROPERTY(QString scanError READ scanError NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)                 // a calibration or a colour temperature runs
    Q_PROPERTY(QString cameraId READ cameraId NOTIFY devicesChanged) // whose picture and settings are shown
    Q_PROPERTY(QString cameraName READ cameraName NOTIFY devicesChanged)
    Q_PROPERTY(LiveCameras *live READ live CONSTANT)
    Q_PROPERTY(DeviceParamsModel *params READ params CONSTANT)
    Q_PROPERTY(SceneCalibration *calibration READ calibration CONSTANT)
    Q_PROPERTY(WifiCameraModel *wifi READ wifi CONSTANT)
    Q_PROPERTY(QString status READ status NOTIFY changed)
    Q_PROPERTY(bool canBrighten READ canBrighten NOTIFY devicesChanged)
    Q_PROPERTY(bool brightened READ isBrightened NOTIFY changed)

public:
    // control is copied into control_, but the printer list and the navigator are kept as
    // references and must outlive the model.
    DevicesPageModel(const CameraControl &control, CanonCcapiDriver &wifiCameras, PrinterList &printers,
                     NoticeService &notices, Navigator &navigator, const PageHandle &page);

    const QList<DeviceEntry> &cameras() const { return cameras_; }
    const QList<DeviceEntry> &printers() const { return printerEntries_; }
    bool isScanning() const { return scanning_; }
    const QString &scanError() const { return scanError_; }
    // Worked out on each read from both sub-models, so QML learns of a new value only when
    // changed() is emitted. With params_ idle, a calibration in any stage but Idle still gives
    // true.
    bool isBusy() const { return params_.isBusy() || calibration_.stage() != SceneCalibration::Idle; }
    const QString &cameraId() const { return params_.deviceKey(); }
    QString cameraName() const;
    LiveCameras *live() const { return &control_.live; }
    DeviceParamsModel *params() { return &params_; }
    SceneCalibration *calibration() { return &calibration_; }
    WifiCameraModel *wifi() { return &wifi_; }
    const QString &status() const { return status_; }
    // Depends on the shown camera, hence its notification by devicesChanged and not by changed.
    bool canBrighten() const { return control_.live.kindOf(cameraId()) == LiveCameras::Frames; }
    bool isBrightened() const { return control_.live.bright().isOn(cameraId()); }

    Q_INVOKABLE void rescan();
    Q_INVOKABLE void select(const QString &cameraId);
    Q_INVOKABLE void brighten(bool on);
    Q_INVOKABLE void calibrate();
    Q_INVOKABLE void back() { navigator_.replaceRoute(Navigator::startPage); }

signals:
    void devicesChanged();
    void changed();

private:
    using Look = QCoro::Task<std::vector<CameraDevice *>> (CameraHub::*)();
    // Look points to a CameraHub method, so listings that differ only in the method called can
    // share one path.
    void look(Look look);
    // Being static, it has no this: the page is reached through self, which turns null when the
    // model is deleted during a wait. hub and printers are plain pointers and must stay valid
    // until the coroutine ends.
    static QCoro::Task<> scan(CameraHub *hub, Look look, PrinterList *printers, QPointer<DevicesPageModel> self);
    void endScan(const QString &problem);
    void update();
    void showCamera();
    DeviceEntry entryOf(const CameraDescriptor &camera) const;
    DeviceEntry entryOf(const PrinterInfo &printer) const;
    void say(const QString &status);

    const CameraControl control_;
    PrinterList &printerList_;
    Navigator &navigator_;
    QList<DeviceEntry> cameras_, printerEntries_;
    bool scanning_ = false;
    QString scanError_, status_;
    QString kept_;          // the camera that is shown while it is there
    bool isPicked_ = false; // by the operator
    QString shown_;         // as the page knows it
    // Declared after control_, so this and the two sub-models below are built once control_ exists
    // and destroyed before it.
    DeviceParamsModel params_;
    SceneCalibration calibration_;
    WifiCameraModel wifi_;
};
