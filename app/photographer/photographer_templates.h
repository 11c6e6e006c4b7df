#pragma once

#include "events/event.h"
#include "templates/template.h"

#include <QHash>
#include <random>

// Gives each photographer's photo a template for one photo: of those that the event has for them, in turn, so that
// photos that follow each other look different.
class PhotographerTemplates {
public:
    explicit PhotographerTemplates(quint32 seed = std::random_device()()) : random_(seed) {}

    struct Choice {
        std::optional<Template> design; // none: the photo itself is printed
        QString note = {};              // why it isn't one of the event's for this photo
    };
    // `wished` is the photographer's; one for several photos doesn't count.
    Choice choose(const std::optional<Event> &event, const QString &wished, bool isLandscape,
                  const QList<Template> &candidates);

private:
    QString next(const QString &turn, const QStringList &ids);
    QStringList shuffled(QStringList ids);

    struct Turn {
        QStringList ahead;
        QString last;
    };
    QHash<QString, Turn> turns_; // by event and orientation
    std::minstd_rand random_;
};

// By its upright pixels; one that is nearly square counts as upright.
bool isLandscapePhoto(QSize upright);
