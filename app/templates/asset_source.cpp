#include "templates/asset_source.h"

#include "base/files.h"
#include "platform/app_paths/app_paths.h"
#include "templates/asset_path.h"

#include <QFileInfo>

QByteArray AssetSource::find(const QString &assetPath) const {
    constexpr qint64 mostBytes = 200'000'000;
    if (const QByteArray picture = pictures.value(assetPath); !picture.isEmpty()) return picture;
    QString file;
    if (isAbsolutePath(assetPath)) // made on this booth: from elsewhere they are taken out
        file = assetPath;
    else if (assetPath.startsWith("assets/") && isLibraryOrOwnAsset(assetPath))
        file = AppPaths::shipped(assetPath);
    const QFileInfo info(file);
    return info.isFile() && info.size() <= mostBytes ? readFile(file) : QByteArray();
}
