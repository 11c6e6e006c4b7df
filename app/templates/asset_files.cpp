/*
 * Keeps asset pictures as files in one folder and refers to them by name. keep() writes the file
 * under its digest, entryOf() notes that digest under "picture", and load() finds the file by it.
 * An asset must therefore go through keep() before its entry is stored, or load() will find no
 * file. removeUnused() compares the names in old and new entries.
 */
#include "templates/asset_files.h"

#include "base/file_names.h"
#include "base/files.h"
#include "base/json.h"
#include "base/problem.h"
#include "templates/inside/card_copy.h"

#include <QDir>
#include <stdexcept>

namespace {

// The name of its file. Empty for an asset without a picture, or with the picture in its entry.
QString pictureOf(const QJsonObject &entry) {
    const QString name = json::text(entry, u"picture");
    // A name with a path in it is dropped, so that loading and deleting stay within the folder.
    return isPlainFileName(name) ? name : QString();
}

} // namespace

TemplateAsset AssetFiles::keep(TemplateAsset asset) const {
    if (asset.picture.isEmpty()) return asset;
    const QString path = folder_ + "/" + asset.picture.digest();
    // A missing file has size 0, so it is written like one of the wrong length. The same content
    // imported twice is written once.
    if (QFileInfo(path).size() != asset.picture.size()) { // the small copy first: then no card ever lacks it
        const QByteArray bytes = asset.picture.read();
        if (bytes.isEmpty()) throw Problem("素材图片已不存在，请重新导入");
        QDir().mkpath(folder_);
        const QByteArray small = asset.picture.small().isEmpty() ? cardCopy(bytes) : asset.picture.small();
        if (!small.isEmpty()) replaceFile(AssetPicture::smallFileOf(path), small);
        replaceFile(path, bytes);
    }
    // From here on the asset points to the file instead of holding the bytes.
    asset.picture = AssetPicture(path, asset.picture.digest(), asset.picture.size());
    return asset;
}

QByteArray AssetFiles::entryOf(const TemplateAsset &asset) {
    TemplateAsset rest = asset;
    rest.picture = {};
    QJsonObject entry = assetToJson(rest);
    if (!asset.picture.isEmpty()) entry["picture"] = QString(asset.picture.digest());
    return json::compact(entry);
}

TemplateAsset AssetFiles::load(const QByteArray &entry) const {
    const std::optional<QJsonObject> object = json::parseObject(entry);
    if (!object) throw std::runtime_error("not a JSON object");
    TemplateAsset asset = assetFromJson(*object);
    const QString picture = pictureOf(*object);
    if (picture.isEmpty()) return asset;
    const QString path = folder_ + "/" + picture;
    const qint64 size = QFileInfo(path).size();
    // Only the size is asked for, which is 0 for a missing file too.
    if (size == 0) throw std::runtime_error("its picture is gone");
    asset.picture = AssetPicture(path, picture.toUtf8(), size);
    return asset;
}

void AssetFiles::removeUnused(const QStringList &oldEntries, const QStringList &entries) const {
    const auto picturesOf = [](const QStringList &entries) {
        QSet<QString> pictures;
        for (const QString &entry : entries)
            pictures << pictureOf(json::parseObject(entry.toUtf8()).value_or(QJsonObject()));
        // Entries without a picture file give an empty name, which would lead to the folder
        // itself.
        pictures.remove({});
        return pictures;
    };
    // A picture that several assets share stays as long as one of the new entries names it.
    for (const QString &picture : picturesOf(oldEntries) - picturesOf(entries)) {
        const QString path = folder_ + "/" + picture;
        QFile::remove(path);
        QFile::remove(AssetPicture::smallFileOf(path));
    }
}
