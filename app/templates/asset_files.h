#pragma once

#include "templates/template_asset.h"

// The library's pictures, each in a file named by its content. The preferences keep the rest of an asset as one entry:
// with the pictures in it, some dozens of them took gigabytes at every start. All of it blocks.
class AssetFiles {
public:
    explicit AssetFiles(QString folder) : folder_(std::move(folder)) {}

    // The entry for the preferences. The picture is safe on the disk by then, or it throws.
    QByteArray store(const TemplateAsset &asset) const;

    // Throws if the entry is damaged or its picture is gone.
    TemplateAsset load(const QByteArray &entry) const;

    // Deletes the pictures that only the old entries name.
    void removeUnused(const QStringList &oldEntries, const QStringList &entries) const;

private:
    QString folder_;
};
