#pragma once

#include "templates/template_service.h"

#include <QtQml/qqmlregistration.h>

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
