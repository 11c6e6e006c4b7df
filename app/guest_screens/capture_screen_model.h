#pragma once

#include "cameras/live_cameras.h"
#include "core/navigator.h"
#include "guest_screens/capture/capture_tools.h"
#include "guest_screens/capture/crop_guide.h"
#include "ui/guest_patience.h"

#include <QQuickItem>

// One photo that the template asks for.
struct SlotPhoto {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(bool kept MEMBER kept)
    Q_PROPERTY(QImage picture MEMBER picture)

public:
    bool kept = false;
    QImage picture;

    bool operator==(const SlotPhoto &) const = default;
};

// The page on which guests are photographed. The session decides what happens; this tells it to the page, and leads on
// to the finished print. Whoever closes the page before ends the session.
class CaptureScreenModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(LiveCameras *cameras READ cameras CONSTANT)
    Q_PROPERTY(CaptureTools *tools READ tools CONSTANT)
    Q_PROPERTY(ShotReviewModel *review READ review CONSTANT)
    Q_PROPERTY(QString eventName READ eventName CONSTANT)
    Q_PROPERTY(QString templateName READ templateName NOTIFY changed)
    Q_PROPERTY(QString cameraId READ cameraId NOTIFY changed) // empty: none
    Q_PROPERTY(bool searching READ isSearching NOTIFY changed)
    Q_PROPERTY(bool mirrored READ isMirrored NOTIFY changed)
    Q_PROPERTY(CropGuide cropGuide READ cropGuide NOTIFY changed)

    Q_PROPERTY(int shot READ shot NOTIFY changed) // from 1
    Q_PROPERTY(QList<SlotPhoto> photos READ photos NOTIFY photosChanged)
    Q_PROPERTY(int keptCount READ keptCount NOTIFY changed)
    Q_PROPERTY(int countdown READ countdown NOTIFY changed)
    Q_PROPERTY(bool shooting READ isShooting NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed) // a photo is being taken or decided about
    Q_PROPERTY(bool canShoot READ canShoot NOTIFY changed)
    Q_PROPERTY(QString exitQuestion READ exitQuestion NOTIFY changed) // before the page is left; empty: none
    Q_PROPERTY(QString error READ error NOTIFY changed)

public:
    CaptureScreenModel(std::unique_ptr<CaptureTools> tools, SessionFlow &flow, SessionCamera &camera,
                       LiveCameras &cameras, Navigator &navigator, QString eventName, QVariantMap onward = {},
                       std::chrono::milliseconds patience = std::chrono::minutes(2));
    ~CaptureScreenModel() override { endSession(); }

    LiveCameras *cameras() const { return &cameras_; }
    CaptureTools *tools() const { return tools_.get(); }
    ShotReviewModel *review() const { return tools_->review(); }
    QString eventName() const { return eventName_; }
    QString templateName() const { return flow_.design().name; }
    QString templateId() const { return flow_.design().id; }
    QString cameraId() const { return camera_.key(); }
    bool isSearching() const { return camera_.isSearching(); }
    bool isMirrored() const { return camera_.view().mirror; }
    CropGuide cropGuide() const;

    int shot() const { return flow_.currentSlot() + 1; }
    const QList<SlotPhoto> &photos() const { return photos_; }
    int keptCount() const;
    int countdown() const { return flow_.countdown(); }
    bool isShooting() const { return flow_.stage() == SessionFlow::Stage::Shooting; }
    bool isBusy() const;
    bool canShoot() const;
    QString exitQuestion() const;                   // its key among the texts
    QString error() const { return flow_.error(); } // its key among the texts

    Q_INVOKABLE void shoot(QQuickItem *button); // which shows on the page at once
    Q_INVOKABLE void searchCameras();
    void stay() { patience_.start(); } // somebody steers the page by phone
    Q_INVOKABLE void leave();
    Q_INVOKABLE void endVideo(); // its guests have seen that it is saved

signals:
    void changed();
    void photosChanged();
    void steered(); // by a phone

private:
    void update();
    void greet();
    bool waitsForGuest() const;
    void giveUp();
    void showPrint();
    void endSession();

    const std::unique_ptr<CaptureTools> tools_;
    SessionFlow &flow_;
    SessionCamera &camera_;
    LiveCameras &cameras_;
    Navigator &navigator_;
    const QString eventName_;
    QVariantMap onward_; // what the print's page gets
    QString session_;    // empty: no longer this page's
    QList<SlotPhoto> photos_;
    GuestPatience patience_; // guests who have gone leave no photos on the screen
};
