/*
 * Makes a template asset of a picture file or of bytes already in memory; the file's way ends in
 * that of the bytes, which limits the picture's size before the asset is prepared.
 */
#include "templates/asset_import.h"

#include "base/files.h"
#include "base/problem.h"
#include "templates/template_image.h"

#include <QFileInfo>

QByteArray readPictureFile(const QString &file) {
    constexpr qint64 mostBytes = 200'000'000;
    // The size is looked at before reading. A file that is too large gives empty bytes, which
    // assetFromFile() reports like an unreadable one.
    return QFileInfo(file).size() <= mostBytes ? readFile(file) : QByteArray();
}

ImportedAsset assetFromFile(const QString &file, const QString &id) {
    const QByteArray bytes = readPictureFile(file);
    if (bytes.isEmpty()) throw Problem("图片为空或无法读取");
    return assetFromBytes(bytes, QFileInfo(file).fileName(), id);
}

ImportedAsset assetFromBytes(const QByteArray &bytes, const QString &name, const QString &id) {
    const TemplateImage image = limitTemplateImageSize(bytes);
    TemplateAsset asset;
    asset.id = id;
    asset.name = name;
    asset.picture = image.bytes;
    asset.uploadedAt = QDateTime::currentDateTime();
    return {prepareAsset(asset), image.size, image.sourceSize};
}
