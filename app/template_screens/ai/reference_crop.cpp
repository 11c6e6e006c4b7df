/*
 * Keeps a region of the paper's shape within the picture, in fractions of its sides. It begins as
 * the largest one, centred, and a drag is cut back to the room there is.
 */
#include "template_screens/ai/reference_crop.h"

#include "template_screens/marked_region.h"

#include <algorithm>

ReferenceCrop::ReferenceCrop(const QImage &picture, double paperAspect)
    : picture_(picture), shape_(paperAspect / aspect()) {
    // A picture of aspect 1.5 and a paper of 0.75 give shape 0.5: the region is 0.5 wide and 1
    // high.
    const double width = std::min(shape_, 1.0);
    region_.setSize({width, width / shape_});
    region_.moveCenter({0.5, 0.5});
}

// Its width follows the finger, as far as its height has room.
void ReferenceCrop::drag(double dx, double dy, bool resizes) {
    region_ = draggedRegion(grabbed_, dx, dy, resizes);
    // With shape 0.5 and y at 0.4, a height of 0.6 is left, so the width is at most 0.3.
    const double width = std::min({region_.width(), 1 - region_.x(), (1 - region_.y()) * shape_});
    region_.setSize({width, width / shape_});
    emit changed();
}
