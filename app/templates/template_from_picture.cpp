/*
 * Makes a collage template from one designed picture. The openings found in it are cut out and the
 * result becomes a PNG asset; each opening that slotBehind() accepts becomes a photo slot, and the
 * picture follows as the last element, over the photos. The picture is reduced before anything is
 * measured, so openings, paper and asset all go by the same pixels.
 */
#include "templates/template_from_picture.h"

#include "base/problem.h"
#include "templates/inside/card_copy.h"
#include "templates/photo_slots.h"
#include "templates/png_file.h"
#include "templates/slot_elements.h"
#include "templates/template_image.h"

#include <QRegularExpression>

namespace {

// At 300 pixels per inch, 1200 by 1800 pixels give paper of 4 by 6 inches. A square picture counts
// as portrait.
Template paperFor(QSize picture, const QString &id) {
    constexpr double dpi = 300;
    Template design;
    design.id = id;
    design.layout = TemplateLayout::Collage;
    design.paperSizeEnum = PaperSize::SizeCustom;
    design.orientation =
        picture.height() < picture.width() ? CanvasOrientation::Landscape : CanvasOrientation::Portrait;
    design.customWidthInches = picture.width() / dpi;
    design.customHeightInches = picture.height() / dpi;
    design.updatedAt = QDateTime::currentDateTime();
    return design;
}

TemplateElement background(const QString &templateId, const QString &asset) {
    TemplateElement element;
    element.id = "background-" + templateId;
    element.type = ElementType::Image;
    element.w = element.h = 1;
    element.assetPath = asset;
    return element;
}

} // namespace

DesignedTemplate templateFromPicture(const QByteArray &file, const QString &fileName, const QString &templateId) {
    if (file.isEmpty()) throw Problem("图片为空或无法读取");
    // A picture of 10000 pixels is brought down to at most 5000 here, so its paper is at most 5000
    // / 300, about 16.7 inches long.
    const QImage picture = decodeDesign(limitTemplateImageSize(file).bytes);
    const QList<QRectF> openings = findOpenings(picture);
    if (openings.isEmpty()) throw Problem("没有识别到可靠照片槽位，请在编辑器中手动标注后导入");

    TemplateAsset asset;
    asset.id = "asset-batch-" + templateId;
    asset.name = fileName;
    asset.extension = "png";
    const QImage cut = cutOutOpenings(picture, openings);
    asset.picture = encodePng(cut);
    asset.picture.setSmall(cardCopy(cut));
    // The size of the new PNG, not of the file that came in.
    asset.fileSize = asset.picture.size();
    asset.uploadedAt = QDateTime::currentDateTime();

    Template design = paperFor(picture.size(), templateId);
    const TemplateElement frame = background(templateId, asset.id);
    const double aspect = double(picture.width()) / picture.height();
    for (const QRectF &opening : openings) {
        std::optional<TemplateElement> slot = slotBehind(frame, withHiddenEdge(picture, opening), aspect, aspect);
        if (!slot) continue;
        // Counts the slots accepted so far, not the openings: if the second of three is refused,
        // the others still get 0 and 1.
        slot->slotIndex = int(design.elements.size());
        slot->id = QString("slot-%1-%2").arg(templateId).arg(design.elements.size());
        design.elements << *slot;
    }
    // Must come before the frame is added, or it would count as a photo.
    design.photoCount = int(design.elements.size());
    design.elements << frame;
    return {design, asset};
}

// The group is escaped because it may hold characters with a meaning in expressions, such as "+"
// or "(". A name that doesn't match has an empty capture, which toInt() turns into 0, so a group
// without numbered names starts at 1. "group-7-2" doesn't count for "group".
int nextGroupNumber(const QStringList &names, const QString &group) {
    const QRegularExpression numbered("^" + QRegularExpression::escape(group) + "-([0-9]+)$");
    int highest = 0;
    for (const QString &name : names)
        highest = std::max(highest, numbered.match(name).captured(1).toInt());
    return highest + 1;
}
