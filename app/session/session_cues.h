#pragma once

#include <QString>
#include <functional>

class SoundService;
class VoiceService;

// What guests hear. The session only says what happens; without prompts and sounds it goes on in silence.
struct SessionCues {
    std::function<void(const QString &cue)> say = [](const QString &) {};    // a spoken prompt, such as "photoReview"
    std::function<void(const QString &sound)> play = [](const QString &) {}; // "tick", "shutter", "success"
    std::function<void(int remaining)> count = [](int) {};                   // the countdown's voice
    std::function<void()> silence = [] {};
};

// As the booth says and plays them.
SessionCues audibleCues(VoiceService &voice, SoundService &sounds);
