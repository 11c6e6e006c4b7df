#pragma once

#include "templates/cloud_template.h"
#include "templates/template_bundle.h"

// What the maker's cloud changes in the library, for TemplateService::change().

// Takes the place of the template with this id. Its printers and its star are the booth's own and stay; of those that
// the bundle names, only printers that this booth knows come along. What the booth has made of a built-in template,
// which has this id everywhere, or of the cloud's stays as a copy; returns its name, or nothing.
//
// A picture in the library never changes under its name: copies of the template show it, and so does the print of a
// guest who is shooting with the version before.
QString installBundle(TemplateLibrary &library, TemplateBundle bundle, const CloudTemplate &entry,
                      const QStringList &knownPrinters);

// The cloud has this design, in this version.
void rememberInCloud(TemplateLibrary &library, const Template &design, int version);

// Gives templates that came from the cloud the series and groups that they have there. Returns how many have changed.
int applyCloudNaming(TemplateLibrary &library, const QList<CloudTemplate> &cloud);
