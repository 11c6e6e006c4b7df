/*
 * Computes where photo slots must lie so that they match the openings of a designed picture, and
 * puts them into the element list. Regions are fractions of the picture, slots fractions of the
 * canvas; the way from one to the other goes through the picture's crop, size and rotation. The
 * list is then rebuilt with the slots directly below the picture if it is cut out, else directly
 * above it, reusing old slots found at the same place.
 */
#include "templates/slot_elements.h"

#include "base/problem.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

bool isPhoto(const TemplateElement &e) { return e.type == ElementType::Photo; }

bool sameGeometry(const TemplateElement &a, const TemplateElement &b) {
    // In fractions of the canvas: on one 1800 pixels wide, boxes less than 3.6 pixels apart
    // horizontally count as the same.
    constexpr double near = 0.002;
    return std::abs(a.x - b.x) < near && std::abs(a.y - b.y) < near && std::abs(a.w - b.w) < near &&
           std::abs(a.h - b.h) < near && std::abs(a.rotation - b.rotation) < 0.1;
}

// Whether it lies above the picture or, with its hidden edge, below.
qsizetype findSame(const QList<TemplateElement> &elements, const TemplateElement &slot, const TemplateElement &wide) {
    const auto found = std::find_if(elements.begin(), elements.end(), [&](const auto &e) {
        return isPhoto(e) && (sameGeometry(e, slot) || sameGeometry(e, wide));
    });
    return found == elements.end() ? -1 : found - elements.begin();
}

// Only the box changes; id, photo index, rotation and look stay those of `slot`.
TemplateElement movedTo(TemplateElement slot, const TemplateElement &place) {
    slot.x = place.x;
    slot.y = place.y;
    slot.w = place.w;
    slot.h = place.h;
    return slot;
}

// The part of a picture that its element shows, as it covers its box.
QRectF visiblePart(const TemplateElement &picture, double canvasAspect, double pictureAspect) {
    // Width and height are fractions of different lengths, so the canvas shape is needed for the
    // box's. A picture of shape 2 that fills a canvas of shape 1.5 shows 1.5 / 2 = 0.75 of its
    // width, from 0.125 to 0.875.
    const double box = picture.w * canvasAspect / picture.h;
    double width = 1, height = 1;
    if (!picture.imageStretch && pictureAspect > box) width = box / pictureAspect;
    if (!picture.imageStretch && pictureAspect < box) height = pictureAspect / box;
    return {(1 - width) / 2, (1 - height) / 2, width, height};
}

// New slots count from 0 without gaps; those that shared a photo still do.
void renumber(QList<TemplateElement> &slots_) {
    QMap<int, int> numbers;
    for (TemplateElement &slot : slots_) {
        // The size is taken before the insertion, so the first index met becomes 0: 3, 5, 3 turn
        // into 0, 1, 0.
        if (!numbers.contains(slotIndexOf(slot))) numbers.insert(slotIndexOf(slot), int(numbers.size()));
        slot.slotIndex = numbers[slotIndexOf(slot)];
    }
}

} // namespace

QSizeF containFit(double canvasAspect, double pictureAspect) {
    const bool valid =
        std::isfinite(canvasAspect) && std::isfinite(pictureAspect) && canvasAspect > 0 && pictureAspect > 0;
    if (!valid) throw Problem("图片和画布比例必须大于零");
    // A picture of shape 2 on a canvas of shape 1.5 takes the full width and 0.75 of the height.
    return canvasAspect <= pictureAspect ? QSizeF(1, canvasAspect / pictureAspect)
                                         : QSizeF(pictureAspect / canvasAspect, 1);
}

Template turnedLike(const Template &design, double pictureAspect) {
    if (std::abs(pictureAspect - 1) < 0.02) return design;
    Template turned = design;
    turned.orientation = pictureAspect > 1 ? CanvasOrientation::Landscape : CanvasOrientation::Portrait;
    // Preset papers turn with their orientation alone. A custom one ignores it, so its sides are
    // swapped, unless it already lies like the picture: 4 × 6 becomes 6 × 4 for a wide one.
    if (design.paperSizeEnum != PaperSize::SizeCustom || (canvasAspect(design) > 1) == (pictureAspect > 1))
        return turned;
    turned.customWidthInches = design.customHeightInches.value_or(6);
    turned.customHeightInches = design.customWidthInches.value_or(4);
    return turned;
}

std::optional<TemplateElement> slotBehind(const TemplateElement &picture, const QRectF &region, double canvasAspect,
                                          double pictureAspect) {
    const QRectF part = visiblePart(picture, canvasAspect, pictureAspect), seen = region & part;
    if (seen.isEmpty()) return {};
    // From the picture's centre to that of the visible region, before rotation, in canvas widths
    // and heights.
    const double dx = ((seen.center().x() - part.left()) / part.width() - 0.5) * picture.w;
    const double dy = ((seen.center().y() - part.top()) / part.height() - 0.5) * picture.h;
    const double angle = picture.rotation * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
    TemplateElement slot;
    // Turning needs one unit for both directions, hence the aspect. With shape 1.5, a quarter turn
    // makes 0.2 of the width into 0.2 * 1.5 = 0.3 of the height.
    slot.x = picture.x + dx * c - dy * s / canvasAspect;
    slot.y = picture.y + dx * canvasAspect * s + dy * c;
    slot.w = seen.width() / part.width() * picture.w;
    slot.h = seen.height() / part.height() * picture.h;
    slot.rotation = picture.rotation;
    return slot;
}

QList<TemplateElement> withSlots(const QList<TemplateElement> &elements, const TemplateElement &picture,
                                 const SlotChange &change) {
    QList<TemplateElement> rest = elements, old, added, moved;
    std::copy_if(elements.begin(), elements.end(), std::back_inserter(old), isPhoto);
    if (change.replaceOld) rest.removeIf(isPhoto);
    // New slots count on from the highest old index, so an added one asks for a photo of its own.
    int next = 0;
    for (const TemplateElement &slot : old)
        next = std::max(next, slotIndexOf(slot) + 1);
    for (int i = 0; i < change.regions.size(); ++i) {
        const auto behind = [&](const QRectF &region) {
            return slotBehind(picture, region, change.canvasAspect, change.pictureAspect);
        };
        std::optional<TemplateElement> slot = behind(change.regions[i]);
        if (!slot) continue;
        const TemplateElement wide = behind(change.wideRegions.value(i, change.regions[i])).value_or(*slot);
        // Two regions that end up at the same place give a single slot.
        if (findSame(added, *slot, wide) >= 0) continue;
        const TemplateElement place = change.isCutOut ? wide : *slot;
        // Only when adding are there photos left in `rest`. One that already lies here is not
        // doubled; for a cut-out it is taken out to be put back below the picture.
        if (const qsizetype same = findSame(rest, *slot, wide); same >= 0) {
            if (change.isCutOut) moved << movedTo(rest.takeAt(same), place); // shows through the picture from now on
            continue;
        }
        slot->id = newElementId("photo");
        slot->slotIndex = next++;
        const qsizetype kept = change.replaceOld ? findSame(old, *slot, wide) : -1;
        added << movedTo(kept >= 0 ? old[kept] : *slot, place); // an old slot keeps its look
    }
    // Adding may end with nothing new, for instance if all the slots exist already. Replacing may
    // not, as the old slots have left `rest`.
    if (added.isEmpty() && change.replaceOld) throw Problem("照片区域位于素材裁切范围之外，请调整素材比例或选框");
    if (change.replaceOld) renumber(added);

    // Searched only now, because slots taken out above may have shifted the picture. If it isn't
    // in the list, the slots go to the end.
    const auto above = std::find_if(rest.begin(), rest.end(), [&](const auto &e) { return e.id == picture.id; });
    const QList<TemplateElement> slots_ = moved + added;
    qsizetype place = above - rest.begin();
    if (above != rest.end() && !change.isCutOut) ++place;
    return rest.first(place) + slots_ + rest.mid(place);
}
