#pragma once

#include "templates/template_asset.h"

#include <QSize>

struct ImportedAsset {
    TemplateAsset asset;
    QSize size, sourceSize;
    double aspect() const { return double(size.width()) / size.height(); }
};

// The bytes of a file that people chose. Empty if it can't be read, or is larger than any picture.
QByteArray readPictureFile(const QString &file);

// A picture on its way into the library, as large as the library wants it. Blocking; throws with a message for the
// operator.
ImportedAsset assetFromFile(const QString &file, const QString &id);
ImportedAsset assetFromBytes(const QByteArray &bytes, const QString &name, const QString &id);
