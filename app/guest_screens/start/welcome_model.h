#pragma once

#include "core/navigator.h"
#include "events/event_of_today.h"
#include "events/screensaver_service.h"
#include "guest_screens/start/guest_camera.h"

#include <QUrl>

// What the booth shows while it waits for guests: as the host of the present event wants it.
class WelcomeModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(GuestCamera *camera READ camera CONSTANT)
    Q_PROPERTY(QUrl picture READ picture NOTIFY changed) // behind everything; empty if there is none
    Q_PROPERTY(ScreensaverService *carousel READ carousel CONSTANT)
    Q_PROPERTY(bool showsCarousel READ showsCarousel NOTIFY changed) // behind everything, where there is no picture
    Q_PROPERTY(bool hasTitle READ hasTitle NOTIFY changed)           // it belongs to a picture
    Q_PROPERTY(QString title READ title NOTIFY changed)
    Q_PROPERTY(QString titleEn READ titleEn NOTIFY changed)
    Q_PROPERTY(QString slogan READ slogan NOTIFY changed)
    Q_PROPERTY(QString buttonLabel READ buttonLabel NOTIFY changed)
    Q_PROPERTY(QString buttonLabelEn READ buttonLabelEn NOTIFY changed)
    Q_PROPERTY(bool quickStart READ quickStart NOTIFY changed) // which of the booth's features are advertised
    Q_PROPERTY(bool autoPrint READ autoPrint NOTIFY changed)
    Q_PROPERTY(bool offline READ offline NOTIFY changed)

public:
    WelcomeModel(EventService &events, EventOfToday &today, ScreensaverService &carousel, LiveCameras &live,
                 SessionCamera &camera, Navigator &navigator);

    GuestCamera *camera() { return &camera_; }
    QUrl picture() const;
    ScreensaverService *carousel() const { return &carousel_; }
    bool showsCarousel() const { return isCarouselShown_ && picture().isEmpty(); }
    bool hasTitle() const { return !config().backgroundImagePath.isEmpty() || isCarouselShown_; }
    QString title() const { return config().titleZh; }
    QString titleEn() const { return config().titleEn; }
    QString slogan() const { return config().sloganZh; }
    QString buttonLabel() const { return config().buttonLabel; }
    QString buttonLabelEn() const { return config().buttonLabelEn; }
    bool quickStart() const { return config().showQuickStartChip; }
    bool autoPrint() const { return config().showAutoPrintChip; }
    bool offline() const { return config().showOfflineChip; }

    Q_INVOKABLE void start(); // the guest's way in

signals:
    void changed();

private:
    WelcomeConfig config() const;

    EventOfToday &today_;
    ScreensaverService &carousel_;
    Navigator &navigator_;
    QTimer nextDay_; // may have another event
    bool isCarouselShown_;
    GuestCamera camera_;
};
