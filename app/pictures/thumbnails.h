#pragma once

#include <QImage>
#include <atomic>

// Small pictures of photos, for grids with thousands of them. They are kept in a folder under a name made of the
// photo's path, size and time, so a changed photo gets a new one; the oldest go when there are too many. Any thread may
// call it.
class Thumbnails {
public:
    static constexpr int longSide = 640;

    explicit Thumbnails(QString folder) : folder_(std::move(folder)) {}

    // Null for what is no photo. Blocking: the first time, the whole photo is read.
    QImage of(const QString &photo);

private:
    const QString folder_;
    std::atomic<int> made_ = 0;
};

// Keeps a folder of pictures that can be made again small. Blocking.
void removeOldestFiles(const QString &folder, qsizetype mostFiles, qint64 mostBytes, const QString &justMade);
