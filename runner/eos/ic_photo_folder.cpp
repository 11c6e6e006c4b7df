#include "runner/eos/ic_photo_folder.h"

#include <QDir>

void sweepPhotoFolder(const QString &folder, const QDateTime &now, const std::function<qint64()> &bytesFree) {
    constexpr qint64 enough = 5'000'000'000;
    for (const QFileInfo &file : QDir(folder).entryInfoList(QDir::Files, QDir::Time | QDir::Reversed)) {
        const bool isOld = file.lastModified() < now.addDays(-30);
        if (!isOld && (file.lastModified() > now.addDays(-1) || bytesFree() >= enough)) return;
        QFile::remove(file.filePath());
    }
}
