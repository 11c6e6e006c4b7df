#pragma once

#include <QHash>
#include <QString>
#include <atomic>
#include <condition_variable>
#include <future>
#include <map>
#include <mutex>

// Small pictures for the pages, made when a phone first asks for one. They are kept in a folder under names that tell
// the photo's size and time, so a changed photo gets a new one. Two are made at a time from each disk: one that hangs
// holds up only its own. Any thread may call it.
class AlbumThumbnails {
public:
    explicit AlbumThumbnails(QString folder) : folder_(std::move(folder)) {}

    // The file with the photo's small picture, or the photo itself where none can be made of it. The last known one if
    // the photo's disk was pulled. Empty if there is none, or not soon. Blocking.
    QString of(const QString &photo);

private:
    using Disk = quint64;
    QString madeOf(const QString &photo, const QString &path);
    QString lastKnown(const QString &photo) const;

    const QString folder_;
    std::mutex mutex_;
    std::condition_variable changed_;
    QHash<QString, std::shared_future<QString>> making_;
    std::map<Disk, int> busy_; // how many are being made from it
    std::atomic<int> made_ = 0;
};
