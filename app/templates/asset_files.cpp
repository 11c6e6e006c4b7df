#include "templates/asset_files.h"

#include "base/files.h"

#include <QCryptographicHash>
#include <QDir>
#include <stdexcept>

namespace {

// An entry begins with the name of its file; one without a picture, or with the picture in it, has none.
const QByteArray beforeName = R"({"picture":")";
constexpr int nameLength = 64;

QString pictureOf(const QByteArray &entry) {
    return entry.startsWith(beforeName) ? QString::fromLatin1(entry.mid(beforeName.size(), nameLength)) : QString();
}

} // namespace

QByteArray AssetFiles::store(const TemplateAsset &asset) const {
    TemplateAsset rest = asset;
    rest.bytes.clear();
    const QByteArray entry = encodeTemplateAsset(rest);
    if (asset.bytes.isEmpty()) return entry;
    const QByteArray name = QCryptographicHash::hash(asset.bytes, QCryptographicHash::Sha256).toHex();
    const QString path = folder_ + "/" + name;
    if (QFileInfo(path).size() != asset.bytes.size()) {
        QDir().mkpath(folder_);
        replaceFile(path, asset.bytes);
    }
    return beforeName + name + "\"," + entry.sliced(1);
}

TemplateAsset AssetFiles::load(const QByteArray &entry) const {
    TemplateAsset asset = decodeTemplateAsset(entry);
    const QString picture = pictureOf(entry);
    if (picture.isEmpty()) return asset;
    if (!picture.contains('/')) asset.bytes = readFile(folder_ + "/" + picture);
    if (asset.bytes.isEmpty()) throw std::runtime_error("its picture is gone");
    return asset;
}

void AssetFiles::removeUnused(const QStringList &oldEntries, const QStringList &entries) const {
    QStringList used;
    for (const QString &entry : entries)
        used << pictureOf(entry.toUtf8());
    for (const QString &entry : oldEntries)
        if (const QString picture = pictureOf(entry.toUtf8()); !picture.isEmpty() && !used.contains(picture))
            QFile::remove(folder_ + "/" + picture);
}
