#include "beauty/preview_follow.h"

PreviewFollow::PreviewFollow(const BeautySettings &settings, PreviewBeauty &live) : settings_(settings), live_(live) {
    connect(&settings, &BeautySettings::changed, this, &PreviewFollow::update);
    update();
}

void PreviewFollow::update() {
    const BeautyChoices &choices = settings_.choices();
    const PhotoLook look = settings_.look();
    if (look.retouch != look_.retouch) ++revision_;
    look_ = {.retouch = look.retouch};
    follows_ = choices.previewFollow && look_.changesPhotos();
    const ColorMatrix colors = choices.previewFollow ? look.matrix : identityMatrix;
    if (std::exchange(colors_, colors) != colors) emit colorsChanged();
    if (!choices.previewFollow) live_.stop();
}
