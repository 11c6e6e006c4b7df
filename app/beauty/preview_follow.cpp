#include "beauty/preview_follow.h"

PreviewFollow::PreviewFollow(const BeautySettings &settings, PreviewBeauty &live) : settings_(settings), live_(live) {
    connect(&settings, &BeautySettings::changed, this, &PreviewFollow::update);
    update();
}

void PreviewFollow::update() {
    const BeautyChoices &choices = settings_.choices();
    const PhotoLook look = choices.look();
    if (look != look_) ++revision_;
    look_ = look;
    follows_ = choices.previewFollow && look.changesPhotos();
    if (!choices.previewFollow) live_.stop();
}
