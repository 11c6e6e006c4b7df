#pragma once

#include "core/sound/sound_service.h"

// The booth's voice. It says one thing at a time, and the newest wins: a prompt that comes late says something wrong.
class VoiceService {
public:
    // Each voice has a folder below `folder`.
    VoiceService(QString folder, const AppConfig &config, SoundService &sounds);

    QString pack() const;    // which of voicePacks() speaks
    void checkFiles() const; // tells the log what is there

    // Says what voiceCues() names, one after another, with the sound of the last one.
    void cue(const QStringList &events);
    void count(int secondsLeft);
    void stop();
    void stopAllAudio();

private:
    void sayNext();

    const QString folder_;
    const AppConfig &config_;
    SoundService &sounds_;
    AudioPlayerSlot player_;
    QStringList waiting_;
};
