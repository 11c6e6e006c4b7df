/*
 * Gives the settings page the stored configuration of the camera, and two facts asked of
 * DeviceCenter: whether photos reach the card and whether the sensitivity can be set. Nothing is
 * cached: each getter looks at the current configuration or at the center when it is called. One
 * signal, changed(), serves all properties, so the page reads all of them again after any change.
 */
#pragma once

#include "camera_control/device_center.h"
#include "core/locale_service.h"
#include "ui/notice_service.h"

#include <QtQml/qqmlregistration.h>

// The settings page's card about the camera that serves the guests.
class CameraSectionModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString cameraName READ cameraName NOTIFY changed)
    Q_PROPERTY(bool mirrored READ isMirrored WRITE setMirrored NOTIFY changed)
    Q_PROPERTY(bool saveToCard READ savesToCard WRITE setSaveToCard NOTIFY changed)
    Q_PROPERTY(bool cardTested READ isCardTested NOTIFY changed) // photos do reach the card
    Q_PROPERTY(bool stopLiveView READ stopsLiveView WRITE setStopLiveView NOTIFY changed)
    Q_PROPERTY(bool canSetIso READ canSetIso NOTIFY changed)
    Q_PROPERTY(bool autoIso READ isAutoIso WRITE setAutoIso NOTIFY changed)
    Q_PROPERTY(int rotation READ rotation WRITE setRotation NOTIFY changed) // degrees

public:
    CameraSectionModel(DeviceCenter &center, CameraConfigStore &config, NoticeService &notices,
                       const LocaleService &locale);

    QString cameraName() const { return config_.current().cameraName; }
    bool isMirrored() const { return config_.current().previewMirrored; }
    void setMirrored(bool on);
    bool savesToCard() const { return config_.current().saveToCard; }
    void setSaveToCard(bool on);
    bool isCardTested() const { return center_.hub().keepsCopyOnCard(camera()); }
    bool stopsLiveView() const { return config_.current().takingPhotoTurnOffLiveView; }
    void setStopLiveView(bool on);
    bool canSetIso() const { return center_.hasParams(camera()); }
    // Not only the switch moves this: DeviceCenter stores it too when it learns the camera's
    // sensitivity, code 0 meaning automatic.
    bool isAutoIso() const { return config_.current().autoIso; }
    void setAutoIso(bool on);
    int rotation() const { return int(config_.current().photoRotation); }
    void setRotation(int degrees);

signals:
    void changed();

private:
    QString camera() const; // empty: none
    void change(const std::function<void(CameraConfig &)> &edit);
    // Static, with its arguments held in the coroutine itself, so it can go on without the model;
    // the center is a bare pointer and must outlive it.
    static QCoro::Task<> switchIso(DeviceCenter *center, QString camera, bool isAuto, qint64 last);

    DeviceCenter &center_;
    CameraConfigStore &config_;
    NoticeService &notices_;
    const LocaleService &locale_;
};
