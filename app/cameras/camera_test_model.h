#pragma once

#include "cameras/live_cameras.h"

#include <QSize>
#include <QUrl>

// A line of the page's log.
struct CameraTestLine {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString text MEMBER text)
    Q_PROPERTY(bool isProblem MEMBER isProblem)

public:
    QString text;
    bool isProblem = false;
};

// The page on which the operator tries a camera without a guest: list, connect, live picture, photo, and a log of it.
class CameraTestModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(LiveCameras *cameras READ cameras CONSTANT)
    Q_PROPERTY(QVariantList devices READ devices NOTIFY devicesChanged) // {id, name}: ComboBox reads no gadgets
    Q_PROPERTY(QString selectedId READ selectedId WRITE select NOTIFY devicesChanged)
    Q_PROPERTY(int selectedIndex READ selectedIndex NOTIFY devicesChanged)

    Q_PROPERTY(QString stateText READ stateText NOTIFY statusChanged)
    Q_PROPERTY(QString hint READ hint NOTIFY statusChanged)
    Q_PROPERTY(QString pictureId READ pictureId NOTIFY pictureIdChanged) // whose live picture is shown; empty: none
    Q_PROPERTY(bool hasPicture READ hasPicture WRITE setHasPicture NOTIFY statusChanged) // the page tells: it has come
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
    Q_PROPERTY(QList<CameraTestLine> log READ log NOTIFY logChanged) // newest first

public:
    explicit CameraTestModel(LiveCameras &cameras);

    LiveCameras *cameras() const { return &cameras_; }
    QVariantList devices() const;
    QString selectedId() const { return selectedId_; }
    int selectedIndex() const;
    void select(const QString &id);

    QString stateText() const { return camera::labelOf(state()); }
    QString hint() const;
    const QString &pictureId() const { return pictureId_; }
    bool hasPicture() const { return hasPicture_; }
    void setHasPicture(bool hasPicture);
    QString currentId() const { return status_.deviceId; }
    QString currentName() const { return nameOf(status_.deviceId); }
    QString lastError() const { return status_.error; }
    bool isConnecting() const { return connecting_; }
    bool canPreview() const;
    bool canCapture() const { return state() == camera::LinkState::liveView; }

    QString photoPath() const { return photo_.path; }
    QUrl photoUrl() const;
    QSize photoSize() const { return photo_.size; }
    int photoMs() const { return photo_.ms; }
    const QList<CameraTestLine> &log() const { return log_; }

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void connectCamera();
    Q_INVOKABLE void startPreview();
    Q_INVOKABLE void stopPreview();
    Q_INVOKABLE void capture();
    Q_INVOKABLE void clearLog();

signals:
    void devicesChanged();
    void statusChanged();
    void pictureIdChanged();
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
    using Listing = QCoro::Task<std::vector<CameraDevice *>>;
    void list(Listing listing);
    static QCoro::Task<> await(Listing listing, QPointer<CameraTestModel> self);
    static QCoro::Task<> connectTo(CameraHub *hub, QString id, QPointer<CameraTestModel> self);
    static QCoro::Task<> previewOf(CameraHub *hub, QString id, QPointer<CameraTestModel> self);
    static QCoro::Task<> shoot(CameraHub *hub, QString id, QPointer<CameraTestModel> self);

    camera::LinkState state() const; // with the live picture
    void updateDevices();
    void updateStatus();
    void showPictureOf(const QString &id); // empty: none
    void setConnecting(bool connecting);
    QString targetId(); // logs a line when there is none
    QString nameOf(const QString &id) const;
    void write(const QString &message, bool isProblem = false);

    LiveCameras &cameras_;
    CameraHub &hub_;
    QString selectedId_;
    CameraHub::Status status_;
    QString pictureId_;
    bool hasPicture_ = false;
    bool connecting_ = false;
    Photo photo_;
    QList<CameraTestLine> log_;
};
