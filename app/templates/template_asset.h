#pragma once

#include "templates/asset_picture.h"

#include <QDateTime>
#include <QJsonObject>

// A picture of the asset library. Templates name it by its id.
struct TemplateAsset {
    QString id, name;
    QString extension; // "png", "jpg"
    AssetPicture picture;
    qint64 fileSize = 0;
    QDateTime uploadedAt;
    bool operator==(const TemplateAsset &) const = default;
};

// Throws if a value has the wrong type. The bytes are a list of numbers.
TemplateAsset assetFromJson(const QJsonObject &json);
QJsonObject assetToJson(const TemplateAsset &asset);
