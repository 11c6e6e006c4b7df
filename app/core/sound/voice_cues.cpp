/*
 * Holds the fixed table that links an event to its recordings and its sound, and turns a voice and
 * a cue into file paths. A caller finds the cue by its event first and then asks promptFiles() for
 * the recordings.
 */
#include "core/sound/voice_cues.h"

#include <algorithm>

const QList<VoiceCue> &voiceCues() {
    // Prompts are parts of file names, to which promptFiles() adds folder, voice and ending. The
    // list is static, so the pointers from findVoiceCue() stay valid while the program runs.
    static const QList<VoiceCue> cues{
        {"beforeCountdown", {"open1", "open2"}, ""},
        {"countdown3", {"countdown3"}, ""},
        {"countdown2", {"countdown2"}, ""},
        {"countdown1", {"countdown1"}, ""},
        {"phototaken", {"shot"}, ""},
        {"processing", {"processing"}, "processing"},
        {"processed", {"processed"}, "success"},
        {"qrcodeShow", {"qrcode"}, "qrcode"},
        {"afterShooting", {"cheer1", "cheer2"}, ""},
        {"welcome", {"welcome"}, "enter"},
        {"templateSelect", {"template"}, "enter"},
        {"captureReady", {"capture_ready"}, ""},
        {"photoReview", {"review"}, "review"},
        {"retake", {"retake"}, ""},
        {"captureFailed", {"capture_failed"}, "error"},
        {"composeFailed", {"compose_failed"}, "error"},
        {"printReady", {"print_ready"}, "enter"},
        {"printSubmitted", {"print_submitted"}, "print"},
        {"printQueued", {"print_queued"}, "error"},
        {"printFailed", {"print_failed"}, "error"},
        {"gallery", {"gallery"}, "enter"},
        {"cameraUnavailable", {"camera_unavailable"}, "error"},
        {"videoReady", {"video_ready"}, ""},
        {"videoSaved", {"video_saved"}, "success"},
        {"videoQrcode", {"video_qrcode"}, "qrcode"},
    };
    return cues;
}

// The name must match exactly; an unknown one gives nullptr, which the caller has to check.
const VoiceCue *findVoiceCue(const QString &event) {
    const auto &cues = voiceCues();
    const auto found = std::find_if(cues.begin(), cues.end(), [&](const VoiceCue &cue) { return cue.event == event; });
    return found == cues.end() ? nullptr : &*found;
}

const QStringList &voicePacks() {
    // Each name is also the folder of its recordings, except "classic", which promptFiles() maps
    // to other folders.
    static const QStringList packs{"natural", "sweet", "vivid", "calm", "magnetic", "classic"};
    return packs;
}

QStringList promptFiles(const QString &pack, const VoiceCue &cue) {
    // The booth's first voice knew only these; for the rest it has the natural one.
    if (pack == "classic") {
        if (cue.event == "beforeCountdown") return {"chinese/ready.mp3", "chinese/smile_ready.mp3"};
        if (cue.event == "afterShooting") return {"chinese/encourage1.mp3", "chinese/encourage2.mp3"};
        // The cue exists but has no words in this voice, so VoiceService goes on to the next
        // event.
        if (cue.event == "phototaken") return {};
        // Goes one level deep only, since "natural" skips this branch: "welcome" gives
        // natural/natural_welcome.wav.
        return promptFiles("natural", cue);
    }
    // For "sweet" and "beforeCountdown" this gives sweet/sweet_open1.wav and
    // sweet/sweet_open2.wav.
    QStringList files;
    for (const QString &prompt : cue.prompts)
        files << QStringLiteral("%1/%1_%2.wav").arg(pack, prompt);
    return files;
}
