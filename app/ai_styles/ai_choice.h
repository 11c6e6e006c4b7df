#pragma once

#include "templates/template.h"

#include <QMap>

// The styles that the maker's AI can paint photos in, in the order of every list.
const QStringList &aiStyles();
bool isKnownStyle(const QString &style);

// What a guest wants of the AI in one print.
struct AiChoice {
    bool followTemplate = true;    // each frame has the template's style for it
    QString style;                 // else all have this one; empty: none
    QMap<QString, QString> frames; // except these, by the frame's id; empty: the photo as it is

    bool operator==(const AiChoice &) const = default;
};

// The frames in which one of so many photos is seen, from the bottom up.
QList<TemplateElement> photoFrames(const Template &design, int photos);

// Which frame gets which style, by its id. Frames without one, or with one unknown here, are left out.
QMap<QString, QString> frameStyles(const Template &design, int photos, const AiChoice &choice);
