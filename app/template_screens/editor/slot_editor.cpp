#include "template_screens/editor/slot_editor.h"

#include "base/async.h"
#include "base/worker.h"
#include "template_screens/marked_region.h"
#include "templates/slot_images.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int screenSide = 1600;

// As it was typed, but on the picture.
QRectF placed(QRectF region) {
    constexpr double smallest = 0.002;
    region.setWidth(std::clamp(region.width(), smallest, 1.0));
    region.setHeight(std::clamp(region.height(), smallest, 1.0));
    region.moveTo(std::clamp(region.x(), 0.0, 1 - region.width()), std::clamp(region.y(), 0.0, 1 - region.height()));
    return region;
}

} // namespace

SlotEditor::SlotEditor(FoundSlots found, bool hasSlots)
    : found_(std::move(found)), small_(smallCopy(found_.picture, screenSide)), regions_(found_.regions),
      drawing_(regions_.isEmpty()), hasSlots_(hasSlots) {}

void SlotEditor::select(int region) {
    selected_ = region;
    drawing_ = showsResult_ = false;
    emit changed();
}

void SlotEditor::setDrawing(bool drawing) {
    drawing_ = drawing && regions_.size() < mostRegions;
    showsResult_ = false;
    emit changed();
}

void SlotEditor::showResult(bool result) {
    showsResult_ = result && hasResult();
    emit changed();
}

bool SlotEditor::canApply() const { return !busy_ && !regions_.isEmpty() && (cutsOut_ ? hasResult() : createsSlots_); }

void SlotEditor::forgetResult() {
    result_ = {};
    problem_.clear();
    showsResult_ = false;
    emit changed();
}

void SlotEditor::setHow(const CutOut &how) {
    if (how_ == how) return;
    how_ = how;
    forgetResult();
}

void SlotEditor::setRegions(const QList<QRectF> &regions) {
    regions_ = regions;
    selected_ = std::clamp(selected_, 0, std::max(0, int(regions_.size()) - 1));
    forgetResult();
}

void SlotEditor::draw(const QPointF &from, const QPointF &to) {
    const std::optional<QRectF> region = drawnRegion(from, to);
    if (!region) return;
    drawing_ = false;
    if (regions_.size() >= mostRegions) return emit changed();
    selected_ = int(regions_.size());
    setRegions(regions_ + QList{*region});
}

void SlotEditor::grab(int region) {
    grabbed_ = regions_.value(region);
    select(region);
}

void SlotEditor::drag(double dx, double dy, bool resize) {
    if (selected_ >= regions_.size()) return;
    QList<QRectF> regions = regions_;
    regions[selected_] = draggedRegion(grabbed_, dx, dy, resize);
    setRegions(regions);
}

void SlotEditor::setPixels(const QString &side, double pixels) {
    if (selected_ >= regions_.size() || !std::isfinite(pixels)) return;
    QList<QRectF> regions = regions_;
    QRectF &region = regions[selected_];
    if (side == "x") region.moveLeft(pixels / width());
    if (side == "y") region.moveTop(pixels / height());
    if (side == "width") region.setWidth(pixels / width());
    if (side == "height") region.setHeight(pixels / height());
    region = placed(region);
    setRegions(regions);
}

void SlotEditor::removeSelected() {
    if (selected_ >= regions_.size()) return;
    QList<QRectF> regions = regions_;
    regions.removeAt(selected_);
    selected_ = std::max(selected_ - 1, 0);
    setRegions(regions);
}

void SlotEditor::cutOut() {
    if (busy_ || regions_.isEmpty()) return;
    busy_ = true;
    problem_.clear();
    emit changed();
    async::detach(this, cutOutNow(this), [this](const Problem &problem) {
        problem_ = problem.text();
        busy_ = false;
        emit changed();
    });
}

QCoro::Task<> SlotEditor::cutOutNow(QPointer<SlotEditor> self) {
    const auto cut = [picture = self->found_.picture, regions = self->regions_, how = self->how_] {
        return smallCopy(cutOutOpenings(picture, regions, how), screenSide);
    };
    const QImage result = co_await async::inWorker(cut);
    if (!self) co_return;
    self->result_ = result;
    self->showsResult_ = true;
    self->busy_ = false;
    emit self->changed();
}
