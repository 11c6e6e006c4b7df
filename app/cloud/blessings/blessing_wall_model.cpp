/*
 * Loads the videos of one event and lays them out as a flat list in which each table's heading
 * stands above its videos. load() runs one request at a time; the rows are replaced when an answer
 * comes and stay as they were when it fails. play() and download() take an index into that same
 * list, headings counted.
 */
#include "cloud/blessings/blessing_wall_model.h"

#include "platform/system_open/system_open.h"

#include <QPointer>

static QString factsOf(const BlessingVideo &video) {
    const QDateTime sent = QDateTime::fromString(video.time, Qt::ISODate); // where the server is
    // A time that can't be read as ISO is shown as it came.
    const QString time = sent.isValid() ? sent.toLocalTime().toString("yyyy-MM-dd HH:mm") : video.time;
    return video.seconds >= 1 ? QStringLiteral("%1s · %2").arg(video.seconds).arg(time) : time;
}

QList<BlessingWallRow> blessingWallRows(const QList<BlessingVideo> &videos) {
    // QHash keeps no order, so this list remembers the tables as they first appear: videos of A,
    // B, A give heading A with 2, both its videos, then heading B with 1 and its video.
    QStringList tables;
    QHash<QString, QList<BlessingWallRow>> rows;
    for (const BlessingVideo &video : videos) {
        if (!rows.contains(video.table)) tables << video.table;
        rows[video.table] << BlessingWallRow{false, video.guest, 0, factsOf(video), video.play, video.download};
    }
    QList<BlessingWallRow> all;
    for (const QString &table : tables)
        all << BlessingWallRow{true, table, int(rows[table].size())} << rows[table];
    return all;
}

BlessingWallModel::BlessingWallModel(BlessingVideos &videos, const QString &eventId, const QString &title)
    : server_(videos), eventId_(eventId), title_(title) {
    load();
}

void BlessingWallModel::load() {
    if (loading_) return;
    loading_ = true;
    failed_ = false;
    emit changed();
    async::detach(this, loadNow(), [this](const Problem &) {
        loading_ = false;
        failed_ = true;
        emit changed();
    });
}

void BlessingWallModel::retry() {
    server_.retryNow();
    load();
}

QCoro::Task<> BlessingWallModel::loadNow() {
    const QPointer self = this;
    auto asking = server_.wall(eventId_);
    const QList<BlessingVideo> videos = co_await asking;
    if (!self) co_return;
    rows_ = blessingWallRows(videos);
    videos_ = int(videos.size());
    // Each table adds one heading, so 5 rows for 3 videos mean 2 tables.
    tables_ = int(rows_.size() - videos.size());
    loading_ = false;
    emit changed();
}

void BlessingWallModel::play(int row) { system_open::openAddress(rows_.at(row).play); }
void BlessingWallModel::download(int row) { system_open::openAddress(rows_.at(row).download); }
void BlessingWallModel::openWall() { system_open::openAddress(server_.wallPage(eventId_)); }
