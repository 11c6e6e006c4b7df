#pragma once

#include "templates/template.h"

// The size of a picture on the canvas as the panel's fields set it: 1 is all of the canvas, or the picture's first
// size. A locked picture keeps its proportions, any other is stretched.
TemplateElement withImageScale(const TemplateElement &image, double scale);
TemplateElement withImageWidth(const TemplateElement &image, double width);
TemplateElement withImageHeight(const TemplateElement &image, double height);
TemplateElement withStretching(const TemplateElement &image, bool on); // which ends the lock
