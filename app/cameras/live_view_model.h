#pragma once

#include "cameras/live_cameras.h"
#include "platform/live_picture/live_picture.h"
#include "ui/bright_preview_meter.h"

// The QML name of the item that draws the picture.
struct LivePictureItem {
    Q_GADGET
    QML_FOREIGN(LivePicture)
    QML_NAMED_ELEMENT(LivePicture)
};

// What the views of all kinds of cameras share: which camera, the item that draws it, and how much brighter.
class LiveViewModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("a base class")
    Q_PROPERTY(LiveCameras *cameras READ cameras WRITE setCameras NOTIFY cameraChanged)
    Q_PROPERTY(QString cameraId READ cameraId WRITE setCameraId NOTIFY cameraChanged)
    Q_PROPERTY(LivePicture *picture MEMBER item_ WRITE setPicture NOTIFY cameraChanged)
    Q_PROPERTY(double gain READ gain NOTIFY gainChanged)
    Q_PROPERTY(bool frozen MEMBER frozen_) // the picture stands still

public:
    LiveCameras *cameras() const { return cameras_; }
    QString cameraId() const { return cameraId_; }
    void setCameras(LiveCameras *cameras);
    void setCameraId(const QString &cameraId);
    void setPicture(LivePicture *item);
    double gain() const { return meter_ ? meter_->gain() : 1; }

signals:
    void cameraChanged();
    void gainChanged();

protected:
    virtual void attach() = 0; // to the camera; all inputs are there
    virtual void detach() = 0;
    void show(const QImage &picture);

private:
    template <class Change>
    void change(Change apply);

    LiveCameras *cameras_ = nullptr;
    QString cameraId_;
    QPointer<LivePicture> item_;
    std::unique_ptr<BrightPreviewMeter> meter_;
    bool attached_ = false, frozen_ = false;
};
