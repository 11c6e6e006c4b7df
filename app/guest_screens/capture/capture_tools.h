#pragma once

#include "camera_control/camera_settings_model.h"
#include "core/app_config.h"
#include "guest_screens/capture/recording_model.h"
#include "guest_screens/start/template_selection_model.h"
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

// What can be changed beside the live picture between two photos: the camera and its settings, the mirror, the
// template.
class CaptureTools : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(RecordingModel *recording READ recording CONSTANT)
    Q_PROPERTY(QStringList cameraNames READ cameraNames NOTIFY camerasChanged)
    Q_PROPERTY(int cameraIndex READ cameraIndex NOTIFY camerasChanged)
    Q_PROPERTY(bool locked READ isLocked NOTIFY changed)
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
    struct Services {
        SessionFlow &flow;
        SessionCamera &camera;
        SessionVideo &video;
        CameraControl control;
        TemplateService &templates;
        const AppConfig &config;
        NoticeService &notices;
        CaptureAnimations &animations;
        std::function<void()> showVideoCode; // that leads to the guest's videos
        std::function<void()> showCode = {}; // that leads to the guest's photos; none: the album isn't used
    };
    CaptureTools(const Services &services, QStringList allowedTemplates); // of the event; empty: all

    RecordingModel *recording() { return &recording_; }
    const QStringList &cameraNames() const { return cameraNames_; }
    int cameraIndex() const { return int(cameraIds_.indexOf(cameraId_)); } // -1: none
    bool isLocked() const {
        return services_.flow.stage() != SessionFlow::Stage::Ready || services_.video.usesCamera();
    }
    bool isMirrored() const { return services_.camera.view().mirror; }
    void setMirrored(bool mirrored) { services_.camera.setMirror(mirrored); }
    int countdownSeconds() const { return int(services_.config.settings().countdownSeconds); }
    const QString &waitAnimation() const { return services_.animations.wait(); }
    const QString &celebrateAnimation() const { return services_.animations.celebrate(); }
    CameraSettingsModel *settings() const { return settings_.get(); }
    QList<TemplateChoice> templates() const;
    TemplatePreview preview() const { return services_.templates.previewOf(services_.flow.design()); }
    QList<SlotPlace> places() const;

    bool hasCode() const { return bool(services_.showCode); }
    Q_INVOKABLE void showCode() { services_.showCode(); }
    Q_INVOKABLE void showVideoCode() { services_.showVideoCode(); }
    Q_INVOKABLE void chooseCamera(int index);
    Q_INVOKABLE void openSettings();
    Q_INVOKABLE void closeSettings(); // unless the camera is being changed
    Q_INVOKABLE void switchTemplate(const QString &id);

signals:
    void changed();
    void camerasChanged();
    void settingsChanged();
    void templatesChanged();
    void templateChanged();

private:
    void update();

    const Services services_;
    RecordingModel recording_;
    const QStringList allowed_;
    QStringList cameraIds_, cameraNames_;
    QString cameraId_, templateId_;
    std::unique_ptr<CameraSettingsModel> settings_;
};
