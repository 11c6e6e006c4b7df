/*
 * Shows a design's elements as items on a clipped sheet and turns presses into drags and taps.
 * showElements() builds the items from the preview, which also gives the print size. A press on
 * the selected element prepares a drag that changes only a copy and its item; the document is
 * updated once, at the end. A press that never moved far enough is a tap, which selects. Frame and
 * hit tests read the drag's copy while there is one, otherwise the document's selection.
 */
#include "template_screens/editor/design_canvas.h"

#include "template_screens/editor/element_item.h"
#include "templates/canvas_geometry.h"

#include <QGuiApplication>
#include <QStyleHints>

namespace {

constexpr double margin = 30; // around the selected element and the sheet, where handles still answer

} // namespace

DesignCanvas::DesignCanvas() : sheet_(new QQuickItem(this)) {
    setAcceptedMouseButtons(Qt::LeftButton); // and with it the first finger; others are ignored
    // Keeps an item around the canvas, such as a Flickable, from taking over a drag.
    setKeepMouseGrab(true);
    sheet_->setClip(true);
    connect(&pictures_, &PreviewPictures::changed, this, &DesignCanvas::showElements);
}

void DesignCanvas::setDocument(EditorState *document) {
    if (document_ == document) return;
    document_ = document;
    connect(document, &EditorState::selectionChanged, this, [this] {
        drag_.reset();
        showElements();
    });
    emit changed();
}

void DesignCanvas::setPreview(const QVariant &preview) {
    constexpr int longSide = 1600; // sharp on every screen
    preview_ = preview.value<TemplatePreview>();
    pictures_.follow(preview_, longSide);
    // The drag began with an element of the old preview, so it can't go on.
    drag_.reset();
    showElements();
    emit changed();
}

ElementContent DesignCanvas::contentOf(int index) const {
    const QList<TemplateElement> &elements = preview_.design.elements;
    ElementContent content;
    if (elements[index].type != ElementType::Image) return content;
    content.picture = pictures_.of(elements[index]);
    content.holes = holesBelow(elements, index, content.picture.isNull(), canvasPixelSize(preview_.design));
    return content;
}

void DesignCanvas::showElements() {
    const QSize print = canvasPixelSize(preview_.design);
    sheet_->setSize(size());
    // Items are used again by their element's id. What is left in the old table after the loop has
    // no visible element any more and is deleted.
    const QHash<QString, ElementItem *> before = std::exchange(items_, {});
    const QList<TemplateElement> &elements = preview_.design.elements;
    // Before the canvas has a width the scale would be 0, so nothing is shown until
    // geometryChange() calls again.
    for (int i = 0; i < elements.size() && width() > 0; ++i) {
        const TemplateElement &element = elements[i];
        // The table holds one item for each id, so of two visible elements with the same id only
        // the first is shown.
        if (!element.visible || items_.contains(element.id)) continue;
        ElementItem *item = before.value(element.id);
        if (!item) item = new ElementItem(sheet_);
        // The last value is the scale from print to screen: a canvas 600 wide for a print of 1200
        // gives 0.5.
        item->show(element, contentOf(i), print, width() / print.width());
        // The place in the list is the stacking order. It is set each time, which also brings back
        // an item that a drag had raised.
        item->setZ(i);
        items_[element.id] = item;
    }
    for (auto old = before.begin(); old != before.end(); ++old)
        if (!items_.contains(old.key())) delete *old;
    emit frameChanged();
}

void DesignCanvas::geometryChange(const QRectF &now, const QRectF &before) {
    QQuickItem::geometryChange(now, before);
    if (now.size() != before.size()) showElements();
}

QRectF DesignCanvas::frame() const {
    const TemplateElement *element = drag_ ? &drag_->now : document_ ? document_->selected() : nullptr;
    return element && element->visible ? elementRect(*element, size()) : QRectF();
}

qreal DesignCanvas::frameRadius() const {
    const TemplateElement *element = document_ ? document_->selected() : nullptr;
    return element ? element->radius * width() / canvasPixelSize(preview_.design).width() : 0;
}

bool DesignCanvas::isInFrame(const QPointF &point) const {
    const QRectF frame = this->frame();
    return !frame.isEmpty() && frame.adjusted(-margin, -margin, margin, margin).contains(point);
}

// Qt asks this to learn whether a press belongs to the item. Handles of an element at the edge lie
// outside the sheet, so with a frame that ends at the right edge, 600, a press at 620 still counts
// and one at 640 does not.
bool DesignCanvas::contains(const QPointF &point) const {
    return boundingRect().contains(point) ||
           (isInFrame(point) && boundingRect().adjusted(-margin, -margin, margin, margin).contains(point));
}

void DesignCanvas::mousePressEvent(QMouseEvent *event) {
    pressed_ = event->position();
    drag_.reset();
    if (!document_) return;
    const TemplateElement *element = document_->selected();
    if (!element || element->locked || !isInFrame(pressed_)) return;
    const QRectF box = frame();
    // The element is copied twice, as it was and as it is now, so each move can start from the
    // first.
    drag_ = Drag{*element, *element, gripAt(pressed_ - box.topLeft(), box.size()),
                 guidesFor(document_->current().elements, element->id, size(), snaps_)};
}

void DesignCanvas::mouseMoveEvent(QMouseEvent *event) {
    if (!drag_) return;
    const QPointF by = event->position() - pressed_;
    // Once the distance was reached it stays so, even if the finger comes back close to where it
    // began.
    drag_->hasMoved |= by.manhattanLength() >= QGuiApplication::styleHints()->startDragDistance();
    if (!drag_->hasMoved) return;
    // The whole way since the press, in fractions of the canvas: 60 of 600 is 0.1. Starting from
    // the unchanged element keeps snapping from adding up.
    drag_->now = dragged(drag_->start, drag_->grip, {by.x() / width(), by.y() / height()}, drag_->guides);
    if (ElementItem *item = items_.value(drag_->start.id)) {
        item->setZ(preview_.design.elements.size()); // seen whole while it is in hand
        // A move only shifts the item, while another grip changes its size and so needs it shown
        // anew; holes are left out until the drag ends.
        if (drag_->grip.isMove()) {
            item->moveTo(drag_->now);
        } else {
            const QSize print = canvasPixelSize(preview_.design);
            item->show(drag_->now, {pictures_.of(drag_->now), {}, {}}, print, width() / print.width());
        }
    }
    emit frameChanged();
}

void DesignCanvas::mouseReleaseEvent(QMouseEvent *event) {
    if (drag_ && drag_->hasMoved) return endDrag();
    drag_.reset();
    tap(*event);
}

void DesignCanvas::mouseUngrabEvent() {
    // Another item took the mouse: what was moved so far is kept. After a normal release drag_ is
    // already empty.
    if (drag_) endDrag();
}

void DesignCanvas::endDrag() {
    // Emptied before the update, so that frame() reads the document again.
    const Drag drag = *std::exchange(drag_, {});
    if (drag.hasMoved && drag.now != drag.start)
        document_->update(drag.now);
    else
        showElements();
}

void DesignCanvas::tap(const QMouseEvent &event) {
    if (!document_) return;
    const QPointF point = event.position();
    const TemplateElement *selected = document_->selected();
    // Tells of the lock and goes on, so the same tap can still select another element.
    if (selected && selected->locked && isInFrame(point)) emit lockedTapped();
    const QStringList hits = boundingRect().contains(point) ? elementsAt(document_->current().elements,
                                                                         {point.x() / width(), point.y() / height()})
                                                            : QStringList();
    if (!hits.isEmpty()) {
        const bool below = event.modifiers() & Qt::AltModifier;
        return document_->select(taps_.choose(hits, point, qint64(event.timestamp()), below));
    }
    // A tap in the margin around the selected element hits nothing but keeps the selection;
    // farther away it clears it.
    if (isInFrame(point)) return;
    taps_.forget();
    document_->select({});
}
