#pragma once

#include "templates/template_asset.h"

#include <QSize>

struct TemplateImage {
    QByteArray bytes;       // as they came, if nothing had to change
    QString extension;      // "jpg", "png" or "webp"
    QSize size, sourceSize; // upright, as it will be drawn; a phone may have stored it lying
};

// Pictures for templates are at most 5000 pixels long. Throws with a message for the operator if this is no picture.
// Long work: call it in a worker.
TemplateImage limitTemplateImageSize(const QByteArray &bytes);

// The same for a picture on its way into the library.
TemplateAsset prepareAsset(TemplateAsset asset);
