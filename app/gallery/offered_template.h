#pragma once

#include "events/event_service.h"
#include "gallery/gallery_item.h"
#include "templates/composition.h"
#include "templates/template_service.h"

#include <QtQml/qqmlregistration.h>

// A template as TemplateChoiceDialog offers it.
struct OfferedTemplate {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(TemplatePreview preview MEMBER preview)
    Q_PROPERTY(int photos MEMBER photos)
    Q_PROPERTY(QString paper MEMBER paper)

public:
    QString id, name;
    TemplatePreview preview;
    int photos = 0;
    QString paper; // "4.0×6.0\" · 300dpi"
    bool operator==(const OfferedTemplate &) const = default;
};

struct TemplateOffer {
    QList<OfferedTemplate> templates;
    bool isOfEvent = false;
};

// The event's templates or, where it has none, all of the library; `publishedFirst` then leaves out unpublished ones as
// long as there are others.
TemplateOffer offerTemplates(const TemplateService &templates, const Event *event, bool publishedFirst = false);

// Prints with an old release's file name may not tell their template: then it is the first of their event. Null if
// there is none.
const Template *templateOf(const GalleryItem &print, const TemplateService &templates, const EventService &events);

// The print's template as it was then, or else today's, which may have the next couple's names. Blocks.
std::optional<Template> designOf(const GalleryItem &print, const std::optional<Template> &today);

// How an import's photos lie on their template, as the operator chose it. It is written into the print's own design.
struct PhotoPlacement {
    QMap<int, PhotoFraming> framings = {}; // by the photo's position
    ImportTemplateLayer layer = ImportTemplateLayer::Original;
};
QJsonObject withPlacement(QJsonObject design, const PhotoPlacement &placement);
PhotoPlacement placementOf(const GalleryItem &print); // blocks
