#pragma once

#include "core/sound/page_announcer.h"
#include "shell/application/core.h"

// What guests hear: sounds, the voice, and the greeting of each page.
struct SoundRoom {
    explicit SoundRoom(Core &core);

    SoundService sounds;
    VoiceService voice;
    PageAnnouncer announcer;
};
