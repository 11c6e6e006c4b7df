#pragma once

#include "templates/template.h"

#include <QJsonObject>
#include <QRectF>

// What the operator asks of the maker's AI: the ground of a template, after a reference picture, with openings for
// photos and room for texts. Regions are fractions of the canvas.
struct AiTemplateRequest {
    QString name, description;
    QString names, date; // laid over the ground by the template; the AI only learns where
    QList<QRectF> photos;
    QRectF namesRegion, dateRegion;
    PaperSize paper = PaperSize::Size4R;
    CanvasOrientation orientation = CanvasOrientation::Portrait;

    bool operator==(const AiTemplateRequest &) const = default;
};

constexpr double smallestAiRegion = 0.02;
constexpr int mostAiPhotos = 8;

// Inside the canvas, and large enough for a finger.
bool isValidRegion(const QRectF &region);

// Throws with the first thing that the operator must correct.
void checkRequest(const AiTemplateRequest &request);

Template canvasOf(const AiTemplateRequest &request); // an empty one, at 300 dpi

// As the server wants it, but without the picture.
QJsonObject requestBody(const AiTemplateRequest &request, const QString &requestId);
