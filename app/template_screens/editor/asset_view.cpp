/*
 * Shows the first of the pictures that pictures_ holds for the preview, and an empty image while
 * it has none.
 */
#include "template_screens/editor/asset_view.h"

AssetView::AssetView() {
    connect(&pictures_, &PreviewPictures::changed, this,
            [this] { setPicture(pictures_.all().isEmpty() ? QImage() : pictures_.all().first()); });
}

void AssetView::setPreview(const QVariant &preview) {
    constexpr int longSide = 300;
    preview_ = preview.value<TemplatePreview>();
    pictures_.follow(preview_, longSide);
    emit previewChanged();
}
