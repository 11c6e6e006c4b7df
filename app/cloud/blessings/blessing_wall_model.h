#pragma once

#include "cloud/core/blessing_videos.h"
#include "core/locale_service.h"

#include <QtQml/qqmlregistration.h>

// A line of the wall: a guest's video, or a table's heading above its own.
struct BlessingWallRow {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(bool isHeading MEMBER isHeading)
    Q_PROPERTY(QString name MEMBER name) // of the table or the guest; may be empty
    Q_PROPERTY(int videos MEMBER videos)
    Q_PROPERTY(QString facts MEMBER facts)

public:
    bool isHeading = false;
    QString name;
    int videos = 0; // the table's
    QString facts;  // of a video
    QUrl play, download;
};

// The blessings of one event, table by table in the order in which each table's latest came. They play in the browser.
class BlessingWallModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the album's page")
    Q_PROPERTY(QString title MEMBER title_ CONSTANT)
    Q_PROPERTY(bool loading MEMBER loading_ NOTIFY changed)
    Q_PROPERTY(bool failed MEMBER failed_ NOTIFY changed)
    Q_PROPERTY(int videos MEMBER videos_ NOTIFY changed)
    Q_PROPERTY(int tables MEMBER tables_ NOTIFY changed) // with videos; the code for everybody counts as one
    Q_PROPERTY(QList<BlessingWallRow> rows READ rows NOTIFY changed)

public:
    BlessingWallModel(BlessingVideos &videos, const QString &eventId, const QString &title);

    const QList<BlessingWallRow> &rows() const { return rows_; }

    Q_INVOKABLE void load();
    Q_INVOKABLE void retry();
    Q_INVOKABLE void play(int row);
    Q_INVOKABLE void download(int row);
    Q_INVOKABLE void openWall();

signals:
    void changed();

private:
    QCoro::Task<> loadNow();

    BlessingVideos &server_;
    const QString eventId_, title_;
    QList<BlessingWallRow> rows_;
    int videos_ = 0, tables_ = 0;
    bool loading_ = false, failed_ = false;
};

QList<BlessingWallRow> blessingWallRows(const QList<BlessingVideo> &videos);
