#pragma once

#include "core/navigator.h"
#include "core/sound/voice_service.h"

// Ends what is being said when another page comes, and greets guests on the new one once it stands.
class PageAnnouncer : public QObject {
    Q_OBJECT

public:
    PageAnnouncer(const Navigator &navigator, const AppModeHolder &mode, VoiceService &voice);

private:
    void onPageChanged();
    void announce();

    const Navigator &navigator_;
    const AppModeHolder &mode_;
    VoiceService &voice_;
    QTimer settled_;            // a burst of pages greets with the last one
    std::pair<int, bool> seen_; // the page on top, and whether guests see it
};
