/*
 * Keeps the photo and text boxes under one index: the photos first, then the names, then the date,
 * where a text without content takes no index. The canvas calls grab() and then drag(), which
 * works from the box as it was grabbed, so each offset counts from there and not from the last
 * call.
 */
#include "template_screens/ai/ai_regions.h"

#include "template_screens/marked_region.h"

QList<QRectF> AiRegions::all() const {
    QList<QRectF> all = photos_;
    if (!names_.isEmpty()) all << namesRegion_;
    if (!date_.isEmpty()) all << dateRegion_;
    return all;
}

QStringList AiRegions::texts() const {
    QStringList texts{names_, date_};
    texts.removeAll({});
    return texts;
}

QRectF *AiRegions::regionAt(int index) {
    if (index >= 0 && index < photos_.size()) return &photos_[index];
    const qsizetype text = index - photos_.size();
    if (text < 0 || text >= texts().size()) return nullptr;
    // With two photos and a date but no names, index 2 is text 0 and must give the date's box.
    return text == 0 && !names_.isEmpty() ? &namesRegion_ : &dateRegion_;
}

void AiRegions::setDrawing(bool drawing) {
    drawing_ = drawing && !isFull();
    emit changed();
}

void AiRegions::setTexts(const QString &names, const QString &date) {
    names_ = names.trimmed();
    date_ = date.trimmed();
    emit changed();
}

void AiRegions::setPhotos(const QList<QRectF> &photos) {
    photos_ = photos.first(std::min<qsizetype>(photos.size(), mostAiPhotos));
    selected_ = 0;
    emit changed();
}

void AiRegions::fill(AiTemplateRequest &request) const {
    request.photos = photos_;
    request.namesRegion = namesRegion_;
    request.dateRegion = dateRegion_;
}

void AiRegions::draw(const QPointF &from, const QPointF &to) {
    const std::optional<QRectF> region = drawnRegion(from, to);
    if (!region) return;
    if (!isFull()) {
        // The size before the append is the index of the new box.
        selected_ = int(photos_.size());
        photos_ << *region;
    }
    setDrawing(false);
}

void AiRegions::grab(int region) {
    selected_ = region;
    if (const QRectF *grabbed = regionAt(region)) grabbed_ = *grabbed;
    emit changed();
}

void AiRegions::drag(double dx, double dy, bool resizes) {
    if (QRectF *region = regionAt(selected_)) *region = draggedRegion(grabbed_, dx, dy, resizes);
    emit changed();
}

void AiRegions::removeSelected() {
    // A selected text box is not removed, it only loses the selection.
    if (isPhotoSelected()) photos_.removeAt(selected_);
    // No box has index -1, so a drag() after this moves nothing.
    selected_ = -1;
    emit changed();
}
