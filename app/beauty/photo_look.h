#pragma once

#include "beauty/beauty_config.h"
#include "looks/color_table.h"
#include "looks/colour_matrix.h"

#include <QImage>
#include <QMap>
#include <optional>

// How a guest's photos shall look. This one value goes the whole way: from the operator's and the guest's choices to
// the live picture, the photo and the print.
struct PhotoLook {
    BeautyConfig retouch;
    ColorMatrix matrix = identityMatrix; // a filter's colours; beside a table what comes close to it, for live pictures
    std::optional<ColorTable> table;     // a film's colours
    double grain = 0;                    // 0 to 1, beside that of the film

    struct FramePicture {
        QByteArray jpeg;
        QString style; // that it was made in
        bool operator==(const FramePicture &) const = default;
    };
    QMap<QString, FramePicture> framePictures; // in the print, instead of the photo, by the frame's element id

    bool hasTable() const { return table && isEffectiveTable(*table); }
    bool changesPhotos() const; // else they stay as they were taken
    bool operator==(const PhotoLook &) const = default;
};

// A look's table, with the grain that a filter may have beside it; nothing when it needs none.
std::optional<ColorTable> photoTable(const PhotoLook &look);

// All of a look but the retouching. Blocking.
void applyColours(QImage &picture, const PhotoLook &look);
