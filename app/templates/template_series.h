#pragma once

#include "templates/template_library.h"

// Changes of the library's order, for TemplateService::change(). Templates follow their series and groups, and stay
// when these go.
void renameSeries(TemplateLibrary &library, const QString &from, const QString &to);
void deleteSeries(TemplateLibrary &library, const QString &series);
void renameGroup(TemplateLibrary &library, const QString &series, const QString &from, const QString &to);
void deleteGroup(TemplateLibrary &library, const QString &series, const QString &group);

QString seriesOf(const Template &design); // without blanks around it; empty: none
QString groupOf(const Template &design);
bool matchesSeriesAndGroup(const Template &design, const std::pair<QString, QString> &place);
