/*
 * Binds the session's cues to the booth's services: speech, countdown and silence go to the voice,
 * effects to the sounds. Both are held by reference and must outlive the cues.
 */
#include "session/session_cues.h"

#include "core/sound/voice_service.h"

SessionCues audibleCues(VoiceService &voice, SoundService &sounds) {
    const auto say = [&voice](const QString &cue) {
        if (cue == "captureReady")
            voice.cue({cue, "beforeCountdown"});
        else if (cue == "photoReview")
            voice.cue({"phototaken", cue});
        else
            voice.cue({cue});
    };
    return {.say = say,
            .play = [&sounds](const QString &sound) { sounds.play(sound); },
            .count = [&voice](int remaining) { voice.count(remaining); },
            .silence = [&voice] { voice.stopAllAudio(); }};
}
