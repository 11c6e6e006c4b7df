/*
 * Resolves a name in the pictures it was given first, then as an absolute path, and last among the
 * shipped assets; an entry whose picture is empty counts as missing.
 */
#include "templates/asset_source.h"

#include "platform/app_paths/app_paths.h"
#include "templates/inside/asset_path.h"

AssetPicture AssetSource::find(const QString &assetPath) const {
    if (const AssetPicture picture = pictures.value(assetPath); !picture.isEmpty()) return picture;
    if (isAbsolutePath(assetPath)) return AssetPicture::inFile(assetPath); // made on this booth: others are taken out
    if (assetPath.startsWith("assets/") && isLibraryOrOwnAsset(assetPath))
        return AssetPicture::inFile(AppPaths::shipped(assetPath));
    return {};
}
