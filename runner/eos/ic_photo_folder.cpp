/*
 * Writes each photo under a name of its own and clears old ones away. The sweep judges a file by
 * its modification time, and in the worker variant it runs on the global thread pool, so the
 * caller does not wait for the disk.
 */
#include "runner/eos/ic_photo_folder.h"

#include "base/files.h"
#include "runner/eos/ic_ptp_error.h"

#include <QDir>
#include <QStorageInfo>
#include <QThreadPool>
#include <QUuid>

QString photoFolder(const QString &dataFolder) { return dataFolder + "/snapkiosk_raw"; }

QString savePhoto(const QString &folder, const QString &name, const QByteArray &photo) try {
    QDir().mkpath(folder);
    const QString id = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    // The random prefix keeps two photos that the camera gave the same name apart.
    const QString path = folder + '/' + id + '_' + (name.isEmpty() ? QString("capture.jpg") : name);
    replaceFile(path, photo);
    return path;
} catch (const std::exception &error) {
    throw Problem("照片无法保存，磁盘可能已满", EosProblem::notSaved, QString::fromUtf8(error.what()));
}

void sweepPhotoFolder(const QString &folder, const QDateTime &now, const std::function<qint64()> &bytesFree) {
    constexpr qint64 enough = 5'000'000'000;
    for (const QFileInfo &file : QDir(folder).entryInfoList(QDir::Files, QDir::Time | QDir::Reversed)) {
        const bool isOld = file.lastModified() < now.addDays(-30);
        // The oldest come first, so the first file that may stay ends the sweep. With 4 GB free a
        // file of three days goes, one of ten hours stays. Free space is asked anew before each
        // file between a day and a month old, so deleting stops once there is room.
        if (!isOld && (file.lastModified() > now.addDays(-1) || bytesFree() >= enough)) return;
        QFile::remove(file.filePath());
    }
}

void sweepPhotosInWorker(const QString &folder) {
    QThreadPool::globalInstance()->start([folder] {
        sweepPhotoFolder(folder, QDateTime::currentDateTime(),
                         [&folder] { return QStorageInfo(folder).bytesAvailable(); });
    });
}
