#pragma once

#include "templates/template.h"

// What the booth offers before anybody made a template. Every call makes new elements with ids of their own.
QList<Template> buildDefaultTemplates();
bool isAsBuiltIn(const Template &design); // looks like one of these
Template buildLayeredSampleTemplate();    // shows layers and sizes: tpl-test-layers

QList<TemplateElement> stripPreset();
QList<TemplateElement> gridFourPreset();
QList<TemplateElement> gridSixPreset();
QList<TemplateElement> singlePreset();
