/*
 * Watches the top page and the kiosk mode together. A change of either silences all audio at once
 * and restarts a 50 ms timer; when that runs out, the route then on top decides the greeting.
 */
#include "core/sound/page_announcer.h"

PageAnnouncer::PageAnnouncer(const Navigator &navigator, const AppModeHolder &mode, VoiceService &voice)
    : navigator_(navigator), mode_(mode), voice_(voice) {
    settled_.setSingleShot(true);
    settled_.setInterval(50);
    connect(&settled_, &QTimer::timeout, this, &PageAnnouncer::announce);
    connect(&navigator_, &Navigator::changed, this, &PageAnnouncer::onPageChanged);
    connect(&mode_, &AppModeHolder::changed, this, &PageAnnouncer::onPageChanged);
}

void PageAnnouncer::onPageChanged() {
    const int page = navigator_.pages().isEmpty() ? 0 : navigator_.pages().last().id;
    const std::pair now(page, mode_.isKiosk());
    // A signal that changes neither the page nor the mode must not cut off speech.
    if (std::exchange(seen_, now) == now) return;
    voice_.stopAllAudio();
    settled_.start();
}

void PageAnnouncer::announce() {
    const QString route = navigator_.currentRoute();
    // These two routes are greeted in both modes, the ones after the kiosk check only in kiosk
    // mode.
    if (route == "/template-select")
        voice_.cue({"templateSelect"});
    else if (route == "/print-result")
        voice_.cue({"printReady"});
    else if (!mode_.isKiosk())
        return;
    else if (route == Navigator::startPage)
        voice_.cue({"welcome"});
    else if (route == "/kiosk-gallery")
        voice_.cue({"gallery"});
}
