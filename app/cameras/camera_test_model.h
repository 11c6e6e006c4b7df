#pragma once

#include "cameras/live_cameras.h"

#include <QSize>
#include <QUrl>

// The page on which the operator tries a camera without a guest: list, connect, live picture, photo, and a log of it.
class CameraTestModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(LiveCameras *cameras READ cameras CONSTANT)
    Q_PROPERTY(QVariantList devices READ devices NOTIFY devicesChanged) // {id, name}
    Q_PROPERTY(QString selectedId READ selectedId WRITE select NOTIFY devicesChanged)
    Q_PROPERTY(int selectedIndex READ selectedIndex NOTIFY devicesChanged)

    Q_PROPERTY(QString stateText READ stateText NOTIFY statusChanged)
    Q_PROPERTY(QString hint READ hint NOTIFY statusChanged)
    Q_PROPERTY(bool showsPicture READ showsPicture NOTIFY statusChanged)
    Q_PROPERTY(bool pictureFromRunner READ pictureFromRunner NOTIFY statusChanged)
    Q_PROPERTY(QString currentId READ currentId NOTIFY statusChanged)
    Q_PROPERTY(QString currentName READ currentName NOTIFY statusChanged)
    Q_PROPERTY(QString lastError READ lastError NOTIFY statusChanged)
    Q_PROPERTY(bool connecting READ isConnecting NOTIFY statusChanged)
    Q_PROPERTY(bool canPreview READ canPreview NOTIFY statusChanged)
    Q_PROPERTY(bool canCapture READ canCapture NOTIFY statusChanged)

    Q_PROPERTY(QString photoPath READ photoPath NOTIFY photoChanged)
    Q_PROPERTY(QUrl photoUrl READ photoUrl NOTIFY photoChanged) // empty once the file is gone
    Q_PROPERTY(QSize photoSize READ photoSize NOTIFY photoChanged)
    Q_PROPERTY(int photoMs READ photoMs NOTIFY photoChanged)
    Q_PROPERTY(QStringList log READ log NOTIFY logChanged) // newest first

public:
    explicit CameraTestModel(LiveCameras &cameras);

    LiveCameras *cameras() const { return &cameras_; }
    QVariantList devices() const;
    QString selectedId() const { return selectedId_; }
    int selectedIndex() const;
    void select(const QString &id);

    QString stateText() const { return camera::labelOf(status_.state); }
    QString hint() const;
    bool showsPicture() const;
    bool pictureFromRunner() const { return cameras_.kindOf(currentId()) == LiveCameras::Unknown; }
    QString currentId() const { return status_.deviceId; }
    QString currentName() const { return nameOf(status_.deviceId); }
    QString lastError() const { return status_.error; }
    bool isConnecting() const { return connecting_; }
    bool canPreview() const;
    bool canCapture() const { return status_.state == camera::LinkState::liveView; }

    QString photoPath() const { return photo_.path; }
    QUrl photoUrl() const;
    QSize photoSize() const { return photo_.size; }
    int photoMs() const { return photo_.ms; }
    QStringList log() const { return log_; }

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void connectCamera();
    Q_INVOKABLE void startPreview();
    Q_INVOKABLE void stopPreview();
    Q_INVOKABLE void capture();
    Q_INVOKABLE void clearLog();

signals:
    void devicesChanged();
    void statusChanged();
    void photoChanged();
    void logChanged();

private:
    struct Photo {
        QString path;
        QSize size;
        int ms = 0;
    };

    // Runs a task for this page. Its failure becomes a line of the log.
    void start(QCoro::Task<> task, const QString &failure);
    static QCoro::Task<> list(CameraHub *hub, QPointer<CameraTestModel> self);
    static QCoro::Task<> connectTo(CameraHub *hub, QString id, QPointer<CameraTestModel> self);
    static QCoro::Task<> previewOf(CameraHub *hub, QString id, QPointer<CameraTestModel> self);
    static QCoro::Task<> shoot(CameraHub *hub, QString id, QPointer<CameraTestModel> self);

    void updateDevices();
    void updateStatus();
    void setConnecting(bool connecting);
    QString targetId(); // logs a line when there is none
    QString nameOf(const QString &id) const;
    void write(const QString &message);

    LiveCameras &cameras_;
    CameraHub &hub_;
    QString selectedId_;
    CameraHub::Status status_;
    bool connecting_ = false;
    Photo photo_;
    QStringList log_;
};
