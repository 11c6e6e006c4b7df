#pragma once

#include "core/sound/page_announcer.h"
#include "session/session_cues.h"
#include "shell/application/core.h"

// What guests hear: sounds, the voice, and the greeting of each page.
struct SoundRoom {
    explicit SoundRoom(Core &core);

    SessionCues sessionCues();

    SoundService sounds;
    VoiceService voice;
    PageAnnouncer announcer;
};
