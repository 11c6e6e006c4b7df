#pragma once

#include "templates/font_entry.h"
#include "templates/template.h"

// The operator's fonts have other numbers on each booth. The file of a template that leaves therefore says what they
// are, and a text from elsewhere names its font by that in the place of a family, under whatever number it is here.

// {family: {name, sha256}} for the operator's fonts in it. A font that isn't here any more is taken out: its family may
// be somebody else's on the next booth.
QJsonObject nameFontsOf(Template &leaving, const QList<FontEntry> &fonts);

void takeFontNames(Template &arrived, const QJsonObject &named);

bool isFamilyOf(const FontEntry &font, const QString &family);
QString nameOfForeignFont(const QString &family); // empty: a family of this booth
