#pragma once

#include "templates/template_service.h"

#include <QtQml/qqmlregistration.h>
#include <algorithm>

// A template as guests choose it.
struct TemplateChoice {
    Q_GADGET
    QML_ANONYMOUS
    Q_PROPERTY(QString id MEMBER id)
    Q_PROPERTY(QString name MEMBER name)
    Q_PROPERTY(int photos MEMBER photos)
    Q_PROPERTY(TemplatePreview preview MEMBER preview)

public:
    QString id, name;
    int photos = 1;
    TemplatePreview preview;
};

inline TemplateChoice choiceOf(const Template &design, const TemplateService &templates) {
    return {design.id, design.name, std::max(1, photoSlotCount(design.elements)), templates.previewOf(design)};
}

// What guests choose from. A table card is among an event's templates for its code only: their photo has no place on
// it, so it is offered just where there is nothing else.
inline QList<const Template *> forGuests(QList<const Template *> designs) {
    const auto isCard = [](const Template *design) { return photoSlotCount(design->elements) == 0; };
    if (!std::all_of(designs.cbegin(), designs.cend(), isCard)) designs.removeIf(isCard);
    return designs;
}
