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

// What guests choose from: the event's templates, or all where this booth has none of them. They may have been deleted,
// or lie only on the booth on which the event was planned. A table card is among them for its code only: guests' photos
// have no place on it.
inline QList<const Template *> forGuests(const QList<Template> &library, const QStringList &ofEvent) {
    QList<const Template *> all, chosen;
    for (const Template &design : library) {
        if (photoSlotCount(design.elements) == 0) continue;
        all << &design;
        if (ofEvent.contains(design.id)) chosen << &design;
    }
    return chosen.isEmpty() ? all : chosen;
}
