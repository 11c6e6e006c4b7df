#pragma once

#include "cloud/core/remote_booth.h"
#include "events/event_of_today.h"
#include "templates/template_compose.h"

// Tells guests' phones which templates they can choose from: at once their names, and soon their pictures.
class PhoneTemplates : public QObject {
    Q_OBJECT

public:
    PhoneTemplates(RemoteBooth &booth, const EventOfToday &today, TemplateService &templates,
                   TemplateCompose &composer);

private:
    QList<Template> offered() const;
    void offer();
    QCoro::Task<> draw(QList<Template> templates);

    RemoteBooth &booth_;
    const EventOfToday &today_;
    TemplateService &templates_;
    TemplateCompose &composer_;
    QList<Template> shown_;            // what phones have, or will have when draw() is done
    QHash<QByteArray, QString> drawn_; // by what is drawn
    int run_ = 0;
};
