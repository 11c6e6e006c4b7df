/*
 * Keeps the deletions of photos as lines of JSON in a hidden file that add() only appends to. The
 * constructor reads them into a hash, and contains() compares a photo's event, place, batch and
 * age with them. An object made before a call of add() doesn't learn of it.
 */
#include "photos/removed_photos.h"

#include "base/files.h"
#include "base/json.h"
#include "photos/photo_records.h"
#include "photos/place_in_event.h"

#include <QDir>

static QString listIn(const QString &folder) { return folder + "/.removed_photos"; }

RemovedPhotos::RemovedPhotos(const QString &folder) {
    // Lines that don't parse are skipped, such as the empty one at the start or one that was cut
    // off.
    for (const QByteArray &line : readFile(listIn(folder)).split('\n'))
        if (const auto entry = json::parseObject(line))
            known_.insert({json::text(*entry, u"event"), json::text(*entry, u"place")},
                          {json::text(*entry, u"batch"), json::integer(*entry, u"time")});
}

bool RemovedPhotos::contains(const QString &eventId, const QString &photo) const {
    if (known_.isEmpty()) return false;
    const QList<Known> removals = known_.values({eventId, placeInEvent(photo)});
    if (removals.isEmpty()) return false;
    const BatchId batch = batchInAlbum(photo); // another booth's photo may have the same name
    qint64 written = 0;                        // a photographer's photo may be older than its place in the album
    // The newer of both times counts. After a removal at 1000, a photo whose record was written at
    // 1500 is a new one.
    for (const QString &file : {photo, photoInfoFile(photo)})
        written = std::max(written, QFileInfo(file).lastModified().toMSecsSinceEpoch());
    return std::any_of(removals.begin(), removals.end(),
                       [&](const Known &removal) { return removal.batch == batch && written < removal.time; });
}

void RemovedPhotos::add(const QString &folder, const QString &eventId, const QList<Removal> &removals) {
    QByteArray lines;
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    for (const auto &[batch, photo] : removals) {
        const QJsonObject entry{{"event", eventId}, {"batch", batch}, {"place", placeInEvent(photo)}, {"time", now}};
        // The line break comes first, so that an entry cut off earlier can't spoil this one.
        lines += "\n" + json::compact(entry);
    }
    if (lines.isEmpty()) return;
    QDir().mkpath(folder);
    QFile list(listIn(folder));
    if (!list.open(QFile::Append) || list.write(lines) != lines.size() || !list.flush())
        qWarning().noquote() << "[PhotoArchive] ⚠️ 已删除照片的记录未能写入:" << list.errorString();
}
