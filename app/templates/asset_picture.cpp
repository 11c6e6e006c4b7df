/*
 * Makes pictures cheap to compare and late to load: bytes in memory are hashed at once, while a
 * file is known by a digest and opened only when read() or readSmall() asks for it.
 */
#include "templates/asset_picture.h"

#include "base/files.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QFileInfo>

static QByteArray digestOf(const QByteArray &bytes) {
    return QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex();
}

AssetPicture::AssetPicture(const QByteArray &bytes)
    : bytes_(bytes), digest_(bytes.isEmpty() ? QByteArray() : digestOf(bytes)), size_(bytes.size()) {}

AssetPicture AssetPicture::inFile(const QString &file) {
    constexpr qint64 mostBytes = 200'000'000;
    const QFileInfo info(file);
    if (!info.isFile() || info.size() == 0 || info.size() > mostBytes) return {};
    // The path is part of this digest, so two such files with the same content still count as
    // different pictures.
    const QString version = QString("%1|%2|%3").arg(file).arg(info.size()).arg(info.lastModified().toMSecsSinceEpoch());
    return {file, digestOf(version.toUtf8()), info.size()};
}

QByteArray AssetPicture::readSmall() const {
    // A small copy in memory wins over the one beside the file.
    const QByteArray small = !small_.isEmpty() || file_.isEmpty() ? small_ : readFile(smallFileOf(file_));
    return small.isEmpty() ? read() : small;
}

QByteArray AssetPicture::read() const { return isInMemory() || isEmpty() ? bytes_ : readFile(file_); }
