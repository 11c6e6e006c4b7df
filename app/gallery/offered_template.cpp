/*
 * Builds the list of templates to choose from, and works back from a finished print to its
 * template and to how its photos were placed. withPlacement() and placementOf() are the two halves
 * of one format: the first writes layer and framings into a design, the second reads them from the
 * design kept with the print.
 */
#include "gallery/offered_template.h"

#include "photos/photo_records.h"
#include "templates/template_json.h"

// Both the writing and the reading side use these keys. With another name, prints made before
// would read back with layer 0 and no framings.
static constexpr const char *layerKey = "photoLayer", *framingsKey = "photoFramings";

TemplateOffer offerTemplates(const TemplateService &templates, const Event *event, bool publishedFirst) {
    // The active template counts even where templateIds leaves it out. Without an event the list
    // stays empty, so no design gets into ofEvent.
    const QStringList allowed = event ? event->templateIds + QStringList{event->activeTemplateId} : QStringList();
    QList<OfferedTemplate> ofEvent, published, all;
    for (const Template &design : templates.templates()) {
        if (photoSlotCount(design.elements) == 0) continue; // a table card, on which the photo has no place
        const QSizeF inches = canvasInches(design);
        OfferedTemplate choice;
        choice.id = design.id;
        choice.name = design.name;
        choice.preview = templates.previewOf(design);
        choice.photos = photoSlotCount(design.elements);
        choice.paper = QStringLiteral("%1×%2\" · %3dpi")
                           .arg(QString::number(inches.width(), 'f', 1), QString::number(inches.height(), 'f', 1))
                           .arg(design.dpi);
        all << choice;
        if (design.published) published << choice;
        if (allowed.contains(design.id)) ofEvent << choice;
    }
    // Also reached with an event whose templates are gone or have no slot for a photo: then the
    // offer comes from the library, and isOfEvent stays false.
    if (!ofEvent.isEmpty()) return {ofEvent, true};
    return {publishedFirst && !published.isEmpty() ? published : all};
}

const Template *templateOf(const GalleryItem &print, const TemplateService &templates, const EventService &events) {
    if (const Template *design = templates.findTemplate(print.templateId)) return design;
    const bool hasOldName = print.name.startsWith("composite_") || print.name.contains("_合成图_");
    if (!hasOldName || !print.templateId.isEmpty()) return nullptr; // it has none, or that one is gone
    // The order of templateIds decides: the first that the library still has is taken.
    if (const Event *event = events.find(print.eventId))
        for (const QString &id : event->templateIds)
            if (const Template *design = templates.findTemplate(id)) return design;
    return nullptr;
}

// A stored design that can't be read is logged and then counts like an empty one: the caller gets
// today's.
std::optional<Template> designOf(const GalleryItem &print, const std::optional<Template> &today) {
    try {
        if (const QJsonObject design = designOfPrint(print.path()); !design.isEmpty()) return templateFromJson(design);
    } catch (const std::exception &error) {
        qWarning().noquote() << "[Gallery] 成片的模板无法读取:" << print.path() << error.what();
    }
    return today;
}

QJsonObject withPlacement(QJsonObject design, const PhotoPlacement &placement) {
    // The original layer is left out, as a missing key reads back as 0.
    if (placement.layer != ImportTemplateLayer::Original) design[QLatin1String(layerKey)] = int(placement.layer);
    QJsonObject framings;
    // JSON keys are strings: photo 1 at scale 1.2, moved by 0.1 to the side, becomes "1": [1.2,
    // 0.1, 0].
    for (auto framing = placement.framings.begin(); framing != placement.framings.end(); ++framing)
        framings[QString::number(framing.key())] = QJsonArray{framing->scale, framing->offsetX, framing->offsetY};
    if (!framings.isEmpty()) design[QLatin1String(framingsKey)] = framings;
    return design;
}

PhotoPlacement placementOf(const GalleryItem &print) {
    const QJsonObject design = designOfPrint(print.path()), framings = design[QLatin1String(framingsKey)].toObject();
    // Clamped before the cast, so that a stored 7 becomes 2 and not a value outside the range.
    PhotoPlacement placement{.layer = ImportTemplateLayer(std::clamp(design[QLatin1String(layerKey)].toInt(), 0, 2))};
    for (auto framing = framings.begin(); framing != framings.end(); ++framing) {
        const QJsonArray values = framing->toArray();
        // Values that are missing or no numbers give scale 1 and offsets 0, which is an unmoved
        // photo.
        placement.framings[framing.key().toInt()] = {values[0].toDouble(1), values[1].toDouble(), values[2].toDouble()};
    }
    return placement;
}
