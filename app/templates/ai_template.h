#pragma once

#include "templates/ai_template_request.h"
#include "templates/template_from_picture.h"

#include <QImage>

// Pictures on their way to the maker's AI and back, and the template that is made of one. All of it is long work for a
// worker, and throws with a message for the operator.

// Which part of a picture is wanted, and how large it may be. Nothing is enlarged.
struct PictureFit {
    double aspect = 0; // width / height; 0: its own
    int longSide = 2048;
    std::optional<QRectF> part = {}; // as fractions; else all of it. The middle of it stays
};

// A JPEG or PNG, upright, in the colours of a screen, and white where it was transparent.
QImage fitImageToAspect(const QByteArray &file, const PictureFit &fit);

QByteArray compressReference(const QImage &picture); // a JPEG that the server takes

// Makes the light opening in the middle of each region transparent. What lies over its edges stays, over the photos.
// The AI paints openings some pixels beside the marked places: `photos` then reach their edges.
QImage cutOutAiSlots(QImage picture, QList<QRectF> &photos);

// Photos below, the painted ground with its openings over them, and the texts on top.
Template buildAiTemplate(const AiTemplateRequest &request, const QString &id, const QString &pictureId);
DesignedTemplate templateFromAi(const AiTemplateRequest &request, const QImage &painted, const QString &id);
