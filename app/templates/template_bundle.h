#pragma once

#include "templates/font_entry.h"
#include "templates/template_library.h"

constexpr const char *unreadableTemplate = "unreadable_template"; // the code of what is no template at all

// A template with its pictures in one file, for another booth or the cloud.
struct TemplateBundle {
    Template design;
    QList<TemplateAsset> assets; // under the names that its elements have for them
    int version = 1;
};

// The bundle of a template whose pictures lie in this library. Blocking; throws if one of them can't be read. Of its
// fonts it only says which they are: the operator may not hand them on.
QJsonObject bundleOf(const Template &design, const QList<TemplateAsset> &library, const QList<FontEntry> &fonts);

// Also reads a template alone, as old versions exported it. Its pictures are checked and as large as the library wants
// them. Blocking; throws with a message for the operator.
TemplateBundle readBundle(const QByteArray &file);

// The same template as a new one, which shares no picture with others.
TemplateBundle withNewId(TemplateBundle bundle, const QString &id);
