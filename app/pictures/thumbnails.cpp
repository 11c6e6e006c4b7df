/*
 * Gives a photo's thumbnail from the folder if a readable one is there, else decodes the photo and
 * keeps the result. Nothing is ever invalidated: a changed photo hashes to another name, and its
 * old thumbnail stays until removeOldestFiles() takes it. Threads share only the folder and the
 * counter made_, and each writes to a temporary file of its own before it takes the final name.
 */
#include "pictures/thumbnails.h"

#include "base/files.h"
#include "pictures/photo_codec.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QTemporaryFile>

namespace {

constexpr int mostFiles = 2048, madeBetweenLooks = 64;
constexpr qint64 mostBytes = 128 << 20;
constexpr int quickly = 80; // compresses a little: doing it well takes longer than reading the photo

QString nameFor(const QFileInfo &photo) {
    // The path is cleaned, so that "a/../b.jpg" and "b.jpg" find the same thumbnail. Changing
    // anything in this text, "v1" included, gives all photos new names.
    const QString version = QString("v1|%1|%2|%3")
                                .arg(QDir::cleanPath(photo.absoluteFilePath()))
                                .arg(photo.size())
                                .arg(photo.lastModified().toMSecsSinceEpoch() * 1000);
    return QCryptographicHash::hash(version.toUtf8(), QCryptographicHash::Sha256).toHex() + ".png";
}

// Never half a file under its name. It may be lost in a power cut: then it is made again.
void keep(const QImage &picture, const QString &path) {
    // Made beside its target, so that the rename stays within one file system.
    QTemporaryFile file(path + ".XXXXXX");
    if (!file.open() || !picture.save(&file, "PNG", quickly)) return;
    file.close();
    // QFile::rename doesn't replace a file that exists, so the old one has to go first. Until the
    // rename succeeds, QTemporaryFile deletes its file on every way out.
    QFile::remove(path); // what was there couldn't be read
    if (QFile::rename(file.fileName(), path)) file.setAutoRemove(false);
}

} // namespace

QImage Thumbnails::of(const QString &photo) {
    const QFileInfo file(photo);
    if (!file.isFile() || file.size() == 0) return {};
    const QString path = folder_ + "/" + nameFor(file);
    QImage picture(path, "PNG");
    if (!picture.isNull()) return picture;
    try {
        picture = decodePhoto(readFile(photo), longSide);
    } catch (const std::exception &error) {
        qInfo().noquote() << "[GalleryPreview] 缩略图暂不可用:" << photo << error.what();
        return {};
    }
    QDir().mkpath(folder_);
    keep(picture, path);
    // The counter starts at 0, so the folder is looked through with the 1st thumbnail made, the
    // 65th, the 129th and so on; in between it may outgrow its limits a little.
    if (made_++ % madeBetweenLooks == 0) removeOldestFiles(folder_, mostFiles, mostBytes, path);
    return picture;
}

void removeOldestFiles(const QString &folder, qsizetype mostFiles, qint64 mostBytes, const QString &justMade) {
    // QDir::Time alone puts the newest first; reversed, the loop below meets the oldest first.
    const QFileInfoList files = QDir(folder).entryInfoList(QDir::Files, QDir::Time | QDir::Reversed);
    qint64 bytes = 0;
    for (const QFileInfo &file : files)
        bytes += file.size();
    for (qsizetype left = files.size(); const QFileInfo &file : files) {
        if (left <= mostFiles && bytes <= mostBytes) return;
        // A file that stays, because it was just made or can't be removed, still counts, so newer
        // ones go in its place.
        if (file.filePath() == justMade || !QFile::remove(file.filePath())) continue;
        --left;
        bytes -= file.size();
    }
}
