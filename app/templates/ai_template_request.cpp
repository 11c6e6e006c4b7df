/*
 * Checks what the operator has entered and puts it into the JSON that goes to the server.
 * requestBody() runs checkRequest() first, so an invalid request never becomes a body. Its pixel
 * size comes from the paper and orientation by way of canvasOf().
 */
#include "templates/ai_template_request.h"

#include "base/problem.h"
#include "templates/canvas_geometry.h"

#include <QJsonArray>
#include <algorithm>
#include <cmath>

namespace {

// Leaves out the region of a blank text, which is therefore neither checked nor sent.
QList<QRectF> textRegions(const AiTemplateRequest &request) {
    QList<QRectF> regions;
    if (!request.names.trimmed().isEmpty()) regions << request.namesRegion;
    if (!request.date.trimmed().isEmpty()) regions << request.dateRegion;
    return regions;
}

bool areValid(const QList<QRectF> &regions) { return std::all_of(regions.begin(), regions.end(), isValidRegion); }

QJsonArray toJson(const QList<QRectF> &regions) {
    QJsonArray array;
    for (const QRectF &region : regions)
        array << QJsonObject{{"x", region.x()}, {"y", region.y()}, {"w", region.width()}, {"h", region.height()}};
    return array;
}

} // namespace

bool isValidRegion(const QRectF &region) {
    constexpr double edge = 1.000001, smallest = smallestAiRegion - 1e-9; // what rounding may add and take
    // One sum tests all four numbers, as a single NaN or infinity makes it not finite.
    return std::isfinite(region.x() + region.y() + region.width() + region.height()) && region.x() >= 0 &&
           region.y() >= 0 && region.width() >= smallest && region.height() >= smallest && region.right() <= edge &&
           region.bottom() <= edge;
}

void checkRequest(const AiTemplateRequest &request) {
    const auto fits = [](const QString &text, int longest) {
        // Blank text fails, but the length counts the surrounding spaces too, in UTF-16 units.
        return !text.trimmed().isEmpty() && text.size() <= longest;
    };
    if (!fits(request.name, 80)) throw Problem("模板名称须填写 1–80 字");
    if (!fits(request.description, 2000)) throw Problem("效果描述须填写 1–2000 字");
    // Both may be empty, so only their length is limited.
    if (request.names.size() > 200 || request.date.size() > 80) throw Problem("姓名最多 200 字，日期最多 80 字");
    if (request.photos.isEmpty() || request.photos.size() > mostAiPhotos || !areValid(request.photos))
        throw Problem("请在画布内标注 1–8 个照片区域，宽高至少 2%");
    if (!areValid(textRegions(request))) throw Problem("文字区域必须位于画布内");
    if (request.paper == PaperSize::SizeCustom) throw Problem("AI 工作台暂不支持自定义纸张");
}

Template canvasOf(const AiTemplateRequest &request) {
    Template canvas;
    canvas.paperSizeEnum = request.paper;
    canvas.paperSize = paperLabel(request.paper);
    canvas.orientation = request.orientation;
    return canvas;
}

// The template's name and the texts themselves aren't in the body; of the texts only the regions
// are sent.
QJsonObject requestBody(const AiTemplateRequest &request, const QString &requestId) {
    checkRequest(request);
    const QSize pixels = canvasPixelSize(canvasOf(request));
    return {{"requestId", requestId},          {"description", request.description.trimmed()},
            {"width", pixels.width()},         {"height", pixels.height()},
            {"slots", toJson(request.photos)}, {"textRegions", toJson(textRegions(request))}};
}
