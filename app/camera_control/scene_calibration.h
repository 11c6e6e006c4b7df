#pragma once

#include "beauty/beauty_settings.h"
#include "camera_control/device_center.h"
#include "camera_control/exposure_plan.h"
#include "core/locale_service.h"

#include <QPointer>

// A line of what a calibration advises.
struct AdviceLine {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString text MEMBER text)
    Q_PROPERTY(bool isWarning MEMBER isWarning)

public:
    QString text;
    bool isWarning = false;
};

// Sets a camera up for the light of a place: limits, a test shot, what to measure in it, advice, and its writing. Each
// stage but Working is a dialog, which leads to the next one. It ends by itself when the camera leaves the cable.
class SceneCalibration : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(Stage stage READ stage NOTIFY changed)
    Q_PROPERTY(CalibrationOptions options READ options WRITE setOptions NOTIFY changed)
    Q_PROPERTY(bool filmActive READ isFilmActive NOTIFY changed) // on finished photos
    Q_PROPERTY(QVariant photo READ photo NOTIFY changed)         // a QImage
    Q_PROPERTY(double photoAspect READ photoAspect NOTIFY changed)
    Q_PROPERTY(QList<QRectF> regions READ regions NOTIFY changed)
    Q_PROPERTY(QString meteringNote READ meteringNote NOTIFY changed)
    Q_PROPERTY(bool lightIsUneven READ lightIsUneven NOTIFY changed)
    Q_PROPERTY(bool needsRegion READ needsRegion NOTIFY changed)
    Q_PROPERTY(QString headline READ headline NOTIFY changed)
    Q_PROPERTY(QList<AdviceLine> advice READ advice NOTIFY changed)
    Q_PROPERTY(bool canApply READ canApply NOTIFY changed)

public:
    enum Stage { Idle, Options, Working, Region, Advice };
    Q_ENUM(Stage)

    SceneCalibration(DeviceCenter &center, BeautySettings &beauty, const LocaleService &locale);

    // `pauseWrites` ends what the page still writes to the camera.
    void begin(const QString &deviceKey, std::function<QCoro::Task<>()> pauseWrites);

    Stage stage() const { return stage_; }
    bool isBusy() const { return stage_ > Options; }
    const CalibrationOptions &options() const { return options_; }
    void setOptions(CalibrationOptions options);
    bool isFilmActive() const;
    QVariant photo() const { return photo_; }
    double photoAspect() const { return photo_.isNull() ? 1.5 : double(photo_.width()) / photo_.height(); }
    const QList<QRectF> &regions() const { return scene_.regions; }
    QString meteringNote() const;
    bool lightIsUneven() const { return scene_.lightIsUneven; }
    bool needsRegion() const { return scene_.needsRegion; }
    QString headline() const;
    QList<AdviceLine> advice() const;
    bool canApply() const { return !plan_.isEmpty() || endsFilm(); }
    const SceneAnalysis &scene() const { return scene_; }
    const QList<ParamStep> &plan() const { return plan_; }

    Q_INVOKABLE void shoot();                  // from the limits on
    Q_INVOKABLE void pick(double x, double y); // the place of a person or a grey card, as parts of the photo
    Q_INVOKABLE void keepRegions();            // those that were found
    Q_INVOKABLE void apply();                  // the advice
    Q_INVOKABLE void cancel();                 // the open dialog, and the calibration with it

signals:
    void changed();
    void told(const QString &status); // for the page
    void applied();                   // the camera has new values

private:
    QCoro::Task<> shootNow(int run);
    QCoro::Task<> planNow(int run, QRectF region);
    QCoro::Task<> applyNow(int run);
    void start(QCoro::Task<> task, int run);
    void end(const QString &status = {});
    void setStage(Stage stage);
    bool isCurrent(int run) const { return run == run_ && isThere_(); }
    bool endsFilm() const { return isFilmActive() && !options_.keepFilm; }
    QString text(const char *key, const QVariantMap &values = {}) const { return locale_.text(key, values); }
    QString describe(const ParamStep &step) const;
    QStringList describePlan() const;
    QString evText() const; // "more" or "less" light, and how much; empty: nearly right
    bool isOutOfSync() const {
        return center_.hasParams(deviceKey_) && ::isOutOfSync(options_, params_.value(camera_param::shutterSpeed));
    }
    void addLimitLines(QList<AdviceLine> &lines) const;
    void addColourLines(QList<AdviceLine> &lines) const;
    void addPlanLines(QList<AdviceLine> &lines) const;

    DeviceCenter &center_;
    BeautySettings &beauty_;
    const LocaleService &locale_;

    Stage stage_ = Idle;
    int run_ = 0; // raised by each end
    QString deviceKey_;
    std::function<bool()> isThere_ = [] { return false; };
    std::function<QCoro::Task<>()> pauseWrites_;
    CalibrationOptions options_;
    QImage photo_;
    CameraParams params_; // with which the photo was taken
    SceneAnalysis scene_;
    QList<ParamStep> plan_;
};
