#include "shell/application/sounds.h"

SoundRoom::SoundRoom(Core &core)
    : sounds(AppPaths::shipped("assets/sounds"), core.config),
      voice(AppPaths::shipped("assets/voice"), core.config, sounds), announcer(core.navigator, core.mode, voice) {
    core.startup.add(StartupStep::CaptureSounds, [this] { sounds.checkFiles(); });
    core.startup.add(StartupStep::VoiceService, [this] { voice.checkFiles(); });
}

SessionCues SoundRoom::sessionCues() {
    const auto say = [this](const QString &cue) {
        if (cue == "captureReady")
            voice.cue({cue, "beforeCountdown"});
        else if (cue == "photoReview")
            voice.cue({"phototaken", cue});
        else
            voice.cue({cue});
    };
    return {.say = say,
            .play = [this](const QString &sound) { sounds.play(sound); },
            .count = [this](int remaining) { voice.count(remaining); },
            .silence = [this] { voice.stopAllAudio(); }};
}
