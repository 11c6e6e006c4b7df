#pragma once

#include "templates/asset_picture.h"

#include <QMap>

// Finds the picture that a template names. A value: workers get a copy.
struct AssetSource {
    QMap<QString, AssetPicture> pictures; // from the library or a bundle, by id

    // Empty if there is none. May look for a file, such as one of those we ship ("assets/…").
    AssetPicture find(const QString &assetPath) const;

    bool operator==(const AssetSource &) const = default;
};
