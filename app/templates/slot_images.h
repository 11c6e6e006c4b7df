#pragma once

#include "templates/asset_picture.h"
#include "templates/picture_cache.h"

#include <QRect>

// How a guest placed a photo in its slot. Offsets are fractions of the slot; positive ones move the photo to the right
// and down. A scale of 1 just covers the slot.
struct PhotoFraming {
    double scale = 1, offsetX = 0, offsetY = 0;
    bool operator==(const PhotoFraming &) const = default;
};

// The part of a picture that fills a box of this shape, from its middle, then zoomed and moved.
QRect cropForBox(QSize picture, QSize box, const PhotoFraming &framing = {});

// A photo exactly as large as its slot. Throws if it can't be decoded.
QImage photoForSlot(const QByteArray &photo, QSize slot, const PhotoFraming &framing);

// A picture of the template at the size of its element, squeezed into it or cropped. It is kept for the next print.
// Throws if it can't be decoded.
QImage assetForElement(const AssetPicture &asset, QSize box, bool stretch, PictureCache &cache);

// A smaller copy of a picture in memory, with at most `longSide` pixels on its longer side.
QImage smallCopy(const QImage &picture, int longSide);

// The whole picture for a preview, at most `longSide` pixels long. Both have no alpha channel if all of it is opaque.
QImage smallAsset(const AssetPicture &asset, int longSide, PictureCache &cache);
