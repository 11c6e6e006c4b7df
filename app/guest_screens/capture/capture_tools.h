#pragma once

#include "camera_control/camera_settings_model.h"
#include "core/app_config.h"
#include "guest_screens/capture/recording_model.h"
#include "guest_screens/capture/shot_review_model.h"
#include "guest_screens/template_choice.h"
#include "session/capture_animations.h"
#include "session/session_flow.h"
#include "ui/notice_service.h"

// The place of a photo in the template, as parts of its canvas.
struct SlotPlace {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QRectF place MEMBER place)
    Q_PROPERTY(double rotation MEMBER rotation)
    Q_PROPERTY(int shot MEMBER shot) // from 1

public:
    QRectF place;
    double rotation = 0;
    int shot = 1;
    bool operator==(const SlotPlace &) const = default;
};

// What can be touched on the capture page: the camera and its settings, the mirror, the template, a video, the photos
// that are kept. And whether it may be touched now.
class CaptureTools : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(RecordingModel *recording READ recording CONSTANT)
    Q_PROPERTY(QStringList cameraNames READ cameraNames NOTIFY camerasChanged)
    Q_PROPERTY(int cameraIndex READ cameraIndex NOTIFY camerasChanged)
    Q_PROPERTY(bool locked READ isLocked NOTIFY changed)
    Q_PROPERTY(bool canAdjust READ canAdjust NOTIFY changed)     // the camera's settings
    Q_PROPERTY(bool videoShown READ isVideoShown NOTIFY changed) // the one that was saved just now
    Q_PROPERTY(bool mirrored READ isMirrored WRITE setMirrored NOTIFY changed)
    Q_PROPERTY(bool hasCode READ hasCode CONSTANT) // of the guest's album
    Q_PROPERTY(int countdownSeconds READ countdownSeconds CONSTANT)
    Q_PROPERTY(QString waitAnimation READ waitAnimation NOTIFY changed) // the maker's; empty: the page has its own sign
    Q_PROPERTY(QString celebrateAnimation READ celebrateAnimation NOTIFY changed)
    Q_PROPERTY(CameraSettingsModel *settings READ settings NOTIFY settingsChanged) // null: the panel is closed
    Q_PROPERTY(QList<TemplateChoice> templates READ templates NOTIFY templatesChanged)
    Q_PROPERTY(TemplatePreview preview READ preview NOTIFY templateChanged) // of the present one
    Q_PROPERTY(QList<SlotPlace> places READ places NOTIFY templateChanged)

public:
    // What goes on at the page, one thing at a time. This alone decides what may be touched: the page and phones ask
    // for it, and so do the models before they do something.
    enum class Activity {
        Idle,      // the guests look at themselves
        Adjusting, // the camera, by somebody who looks at it
        Viewing,   // a photo that was kept
        Shooting,  // from the countdown until the photo is there
        Deciding,  // whether that stays
        Recording, // a video, or another guest's as long as the camera still works for it
        Watching,  // the video that was saved
        Over,      // the guest has gone
    };

    using ShowCode = std::function<QCoro::Task<>()>; // ends when the guest has closed it
    struct Services {
        SessionFlow &flow;
        SessionCamera &camera;
        SessionVideo &video;
        CameraControl control;
        TemplateService &templates;
        const AppConfig &config;
        NoticeService &notices;
        CaptureAnimations &animations;
        ShowCode showVideoCode; // that leads to the guest's videos
        ShowCode showCode = {}; // that leads to the guest's photos; none: the album isn't used
    };
    CaptureTools(const Services &services, QStringList templatesOfEvent);

    Activity activity() const;
    bool isLocked() const { return activity() != Activity::Idle; }
    bool canAdjust() const { return !isLocked() && !cameraId_.isEmpty(); }
    bool isVideoShown() const { return activity() == Activity::Watching; }

    RecordingModel *recording() { return &recording_; }
    ShotReviewModel *review() { return &review_; }
    const QStringList &cameraNames() const { return cameraNames_; }
    int cameraIndex() const { return int(cameraIds_.indexOf(cameraId_)); } // -1: none
    bool isMirrored() const { return services_.camera.view().mirror; }
    void setMirrored(bool mirrored);
    int countdownSeconds() const { return int(services_.config.settings().countdownSeconds); }
    const QString &waitAnimation() const { return services_.animations.wait(); }
    const QString &celebrateAnimation() const { return services_.animations.celebrate(); }
    CameraSettingsModel *settings() const { return settings_.get(); }
    QList<TemplateChoice> templates() const;
    TemplatePreview preview() const { return services_.templates.previewOf(services_.flow.design()); }
    QList<SlotPlace> places() const;

    bool hasCode() const { return bool(services_.showCode); }
    Q_INVOKABLE void showCode() { show(services_.showCode); }
    Q_INVOKABLE void showVideoCode() { show(services_.showVideoCode); }
    Q_INVOKABLE void chooseCamera(int index);
    Q_INVOKABLE void openSettings();
    Q_INVOKABLE void closeSettings();                   // unless the camera is being changed
    Q_INVOKABLE void switchTemplate(const QString &id); // to another one: its photos are taken anew

signals:
    void changed();
    void camerasChanged();
    void settingsChanged();
    void templatesChanged();
    void templateChanged();

private:
    void update();
    void show(const ShowCode &code);

    const Services services_;
    const std::function<bool()> isFree_ = [this] { return !isLocked(); };
    RecordingModel recording_;
    ShotReviewModel review_;
    const QStringList ofEvent_;
    QStringList cameraIds_, cameraNames_;
    QString cameraId_, templateId_;
    std::unique_ptr<CameraSettingsModel> settings_;
};
