#pragma once

#include "cloud/album/cloud_album.h"
#include "cloud/blessings/blessing_wall_model.h"

// An event with blessings.
struct BlessedEvent {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(QString time MEMBER time)
    Q_PROPERTY(int videos MEMBER videos)

public:
    QString id, name, time;
    int videos = 0;
};

// Which of the album's events have blessings, and how many. It asks the server when it is made, when the operator wants
// it, and when the album has got or lost an event.
class BlessingCardModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the album's page")
    Q_PROPERTY(QList<BlessedEvent> events READ events NOTIFY changed)
    Q_PROPERTY(int videos MEMBER videos_ NOTIFY changed) // of all
    Q_PROPERTY(bool loading MEMBER loading_ NOTIFY changed)
    Q_PROPERTY(bool incomplete MEMBER incomplete_ NOTIFY changed)    // some events could not be asked for
    Q_PROPERTY(BlessingWallModel *wall READ wall NOTIFY wallChanged) // while one is open

public:
    BlessingCardModel(BlessingVideos &videos, const CloudAlbum &album, const EventService &events);

    const QList<BlessedEvent> &events() const { return events_; }
    BlessingWallModel *wall() const { return wall_.get(); }

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void openWall(int event);
    Q_INVOKABLE void closeWall();

signals:
    void changed();
    void wallChanged();

private:
    void count();
    QCoro::Task<> countNow();
    QList<BlessedEvent> albumEvents() const;

    BlessingVideos &server_;
    const CloudAlbum &album_;
    const EventService &known_;
    QList<BlessedEvent> events_;
    std::unique_ptr<BlessingWallModel> wall_;
    qsizetype counted_ = 0; // so many events of the album
    int videos_ = 0;
    bool loading_ = false, incomplete_ = false;
};
