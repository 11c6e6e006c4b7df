#pragma once

#include "templates/asset_source.h"
#include "templates/slot_images.h"
#include "templates/template.h"

// Where imported photos lie: as the template says, below all its decorations (Top) or above them (Bottom).
enum class ImportTemplateLayer { Original, Bottom, Top };

// All that one print is made of. A plain value, so that it can go into a worker.
struct Composition {
    Template design;
    QList<QByteArray> photos = {};                 // a slot names its photo by position
    QMap<QString, QByteArray> imageOverrides = {}; // instead of that photo, by the slot's element id
    QMap<int, PhotoFraming> framings = {};         // by position
    QMap<QString, QString> qrContents = {};        // by element id
    ImportTemplateLayer layerOrder = ImportTemplateLayer::Original;
    AssetSource assets = {};
};

QList<int> drawingOrder(const QList<TemplateElement> &elements, ImportTemplateLayer order);

// The finished print as a JPEG, at the design's resolution. What is missing or can't be decoded shows as an empty slot
// or a plain box. Blocks and uses all cores.
QByteArray drawPrint(const Composition &composition, PictureCache &cache);

// A design as a frame for videos, in which the camera's picture is seen in place of its photo.
struct VideoOverlay {
    QImage picture; // at most 1024 pixels long; null: the video does without, as a group fits into none of several
    QRect slot;
};
VideoOverlay drawVideoOverlay(Template design, const AssetSource &assets, PictureCache &cache);

// Decodes the template's pictures as drawPrint() will need them, so that it finds them ready.
void prepareAssets(const Template &design, const AssetSource &assets, PictureCache &cache);

// Without a template: one photo on a plain card. Throws if it can't be decoded.
QByteArray drawDefaultSingle(const QByteArray &photo);
