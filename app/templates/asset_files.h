#pragma once

#include "templates/template_asset.h"

// The library's pictures, each in a file named by its content. The preferences keep the rest of an asset as one entry:
// with the pictures in it, some dozens of them took gigabytes at every start. All of it blocks.
class AssetFiles {
public:
    explicit AssetFiles(QString folder) : folder_(std::move(folder)) {}

    // Puts a new asset's picture to the others, where it needs no memory. It is safe on the disk by then, or it throws.
    TemplateAsset keep(TemplateAsset asset) const;

    // A kept asset for the preferences, and back without reading the picture. load() throws if the entry is damaged or
    // its picture is gone.
    static QByteArray entryOf(const TemplateAsset &asset);
    TemplateAsset load(const QByteArray &entry) const;

    // Deletes the pictures that only the old entries name.
    void removeUnused(const QStringList &oldEntries, const QStringList &entries) const;

private:
    QString folder_;
};
