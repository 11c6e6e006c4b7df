#include "templates/asset_files.h"

#include "base/file_names.h"
#include "base/files.h"
#include "base/json.h"

#include <QCryptographicHash>
#include <QDir>
#include <stdexcept>

namespace {

// The name of its file. Empty for an asset without a picture, or with the picture in its entry.
QString pictureOf(const QJsonObject &entry) {
    const QString name = json::text(entry, u"picture");
    return isPlainFileName(name) ? name : QString();
}

} // namespace

QByteArray AssetFiles::store(const TemplateAsset &asset) const {
    TemplateAsset rest = asset;
    rest.bytes.clear();
    QJsonObject entry = assetToJson(rest);
    if (asset.bytes.isEmpty()) return json::compact(entry);
    const QString name = QCryptographicHash::hash(asset.bytes, QCryptographicHash::Sha256).toHex();
    const QString path = folder_ + "/" + name;
    if (QFileInfo(path).size() != asset.bytes.size()) {
        QDir().mkpath(folder_);
        replaceFile(path, asset.bytes);
    }
    entry["picture"] = name;
    return json::compact(entry);
}

TemplateAsset AssetFiles::load(const QByteArray &entry) const {
    const std::optional<QJsonObject> object = json::parseObject(entry);
    if (!object) throw std::runtime_error("not a JSON object");
    TemplateAsset asset = assetFromJson(*object);
    const QString picture = pictureOf(*object);
    if (picture.isEmpty()) return asset;
    asset.bytes = readFile(folder_ + "/" + picture);
    if (asset.bytes.isEmpty()) throw std::runtime_error("its picture is gone");
    return asset;
}

void AssetFiles::removeUnused(const QStringList &oldEntries, const QStringList &entries) const {
    const auto picturesOf = [](const QStringList &entries) {
        QSet<QString> pictures;
        for (const QString &entry : entries)
            pictures << pictureOf(json::parseObject(entry.toUtf8()).value_or(QJsonObject()));
        pictures.remove({});
        return pictures;
    };
    for (const QString &picture : picturesOf(oldEntries) - picturesOf(entries))
        QFile::remove(folder_ + "/" + picture);
}
