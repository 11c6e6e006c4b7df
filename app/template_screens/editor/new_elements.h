#pragma once

#include "templates/template.h"

// Elements as the editor's tool bar adds them to a template.
TemplateElement newElement(ElementType type, const Template &design);
TemplateElement newPhotoNumber(); // its text comes with the print

// Beside the original and with an id of its own; a photo's copy asks for a photo of its own.
TemplateElement copyOf(const TemplateElement &element, const Template &design);

// As they are kept: on the canvas, and without values that their kind doesn't use.
QList<TemplateElement> cleaned(const Template &design);
