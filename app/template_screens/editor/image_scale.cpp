/*
 * Computes a picture's new size from a scale, width or height typed in the panel. A locked picture
 * goes through withImageScale(), which changes both sides and imageScale by one factor; an
 * unlocked one gets just the one side and is marked as stretched.
 */
#include "template_screens/editor/image_scale.h"

#include <algorithm>

namespace {

constexpr double smallest = 0.01, largest = 2;

TemplateElement withSide(const TemplateElement &image, double TemplateElement::*side, double wish) {
    const double length = std::clamp(wish, smallest, largest);
    // Turns the wished length into a scale: from width 0.4 at scale 1, a wish of 0.6 gives 1.5.
    if (image.lockAspectRatio && image.*side > 0) return withImageScale(image, image.imageScale * length / image.*side);
    TemplateElement changed = image;
    changed.*side = length;
    changed.imageStretch = true;
    return changed;
}

} // namespace

TemplateElement withImageScale(const TemplateElement &image, double scale) {
    if (!(image.w > 0) || !(image.h > 0) || !(image.imageScale > 0)) return image;
    // The limits always include 1, so a picture already outside them is not forced to jump: at
    // width 3 it can shrink or stay, but not grow.
    const double least = std::min(std::max(smallest / image.w, smallest / image.h), 1.0);
    const double most = std::max(std::min(largest / image.w, largest / image.h), 1.0);
    const double by = std::clamp(scale / image.imageScale, least, most);
    TemplateElement changed = image;
    changed.w *= by;
    changed.h *= by;
    changed.imageScale *= by;
    return changed;
}

TemplateElement withImageWidth(const TemplateElement &image, double width) {
    return withSide(image, &TemplateElement::w, width);
}

TemplateElement withImageHeight(const TemplateElement &image, double height) {
    return withSide(image, &TemplateElement::h, height);
}

TemplateElement withStretching(const TemplateElement &image, bool on) {
    TemplateElement changed = image;
    changed.imageStretch = on;
    changed.lockAspectRatio = image.lockAspectRatio && !on;
    return changed;
}
