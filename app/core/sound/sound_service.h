#pragma once

#include "core/app_config.h"
#include "core/sound/audio_player_slot.h"

// The booth's short sounds, such as the shutter's. The operator can switch them off.
class SoundService {
public:
    SoundService(QString folder, const AppConfig &config);

    void checkFiles() const; // tells the log what is there
    void play(const QString &name);
    void stop() { player_.stop(); }

private:
    const QString folder_;
    const AppConfig &config_;
    AudioPlayerSlot player_;
};
