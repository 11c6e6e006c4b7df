#pragma once

#include "templates/template.h"

#include <QJsonObject>

// The one written form of a template, for the store, for exports and for the cloud. A missing value gets its default;
// one of the wrong type throws, since drawing it with a guess would spoil prints.
Template templateFromJson(const QJsonObject &json);
QJsonObject templateToJson(const Template &design);

// For a template that comes from another booth or a server: a picture is named by its id in the library or among our
// own assets. Any path into this machine is taken out. Throws if something stands or is sized beyond reason.
Template foreignTemplateFromJson(const QJsonObject &json);

// Of what is printed: a template's series, star and printers are no part of its design. Not to be kept in a file: later
// releases write more of each design.
QString digestOf(Template design);

TemplateElement elementFromJson(const QJsonObject &json);
QJsonObject elementToJson(const TemplateElement &element);

// Single values, as they are written in it.
QString paperName(PaperSize paper);
std::optional<TemplateLayout> layoutNamed(const QString &name);

// Ids tell texts, codes and edits apart: empty and repeated ones get new ones, the same at every reading.
void renewUnclearElementIds(QList<TemplateElement> &elements);
