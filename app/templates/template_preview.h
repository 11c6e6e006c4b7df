#pragma once

#include "templates/asset_source.h"
#include "templates/picture_cache.h"
#include "templates/template.h"

#include <QMetaType>
#include <QtQml/qqmlregistration.h>
#include <memory>

// A template with its pictures, as view models hand it to a TemplateRenderer. TemplateService makes it.
struct TemplatePreview {
    Q_GADGET
    QML_VALUE_TYPE(templatePreview)

public:
    Template design;
    AssetSource assets;
    std::shared_ptr<PictureCache> cache = std::make_shared<PictureCache>(); // of decoded small pictures

    bool operator==(const TemplatePreview &) const = default;
};
