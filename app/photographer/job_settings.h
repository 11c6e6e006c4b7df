#pragma once

#include "base/once.h"
#include "beauty/beauty_settings.h"
#include "events/event.h"
#include "templates/template_service.h"

// What a photo will be made with is settled when it comes, whatever the operator changes or deletes meanwhile.
class JobSettings {
public:
    JobSettings(TemplateService &templates, const BeautySettings &looks) : templates_(templates), looks_(looks) {}

    QCoro::Task<QJsonObject> freeze(std::optional<Event> event, QString templateId);

    // The part of them that says how it is retouched.
    QCoro::Task<QJsonObject> retouch(QString mode);

private:
    QCoro::Task<QJsonObject> filter();

    TemplateService &templates_;
    const BeautySettings &looks_;
    QString filterKey_; // a film's table is long, and all photos of an evening have the same one
    QJsonObject filter_;
    async::Once loading_;
};

// Of frozen settings. Blocking; throws when they can't be read.
PhotoLook photographerLook(const QJsonObject &settings);
QList<Template> templatesIn(const QJsonObject &settings);
std::optional<Event> eventIn(const QJsonObject &settings);
