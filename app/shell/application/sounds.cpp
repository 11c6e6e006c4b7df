/*
 * Points the sound and voice services at the folders shipped with the program and leaves both file
 * checks to startup steps.
 */
#include "shell/application/sounds.h"

SoundRoom::SoundRoom(Core &core)
    : sounds(AppPaths::shipped("assets/sounds"), core.config),
      voice(AppPaths::shipped("assets/voice"), core.config, sounds), announcer(core.navigator, core.mode, voice) {
    core.startup.add(StartupStep::CaptureSounds, [this] { sounds.checkFiles(); });
    core.startup.add(StartupStep::VoiceService, [this] { voice.checkFiles(); });
}
