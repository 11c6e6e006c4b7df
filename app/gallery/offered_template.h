#pragma once

#include "events/event_service.h"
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

// The event's templates, or all of the library where the event has none.
QList<OfferedTemplate> offeredTemplates(const TemplateService &templates, const Event *event);
