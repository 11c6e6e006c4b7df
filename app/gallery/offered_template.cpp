#include "gallery/offered_template.h"

QList<OfferedTemplate> offeredTemplates(const TemplateService &templates, const Event *event) {
    const QStringList allowed = event ? event->templateIds + QStringList{event->activeTemplateId} : QStringList();
    QList<OfferedTemplate> ofEvent, all;
    for (const Template &design : templates.templates()) {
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
        if (allowed.contains(design.id)) ofEvent << choice;
    }
    return ofEvent.isEmpty() ? all : ofEvent;
}
