/*
 * Speaks a queue of events through one player slot. cue() replaces the queue and calls sayNext(),
 * which takes one event and plays a recording for it; the slot's finished() then brings the next.
 * A stopped slot emits no finished(), so stopping doesn't move the queue on.
 */
#include "core/sound/voice_service.h"

#include "core/sound/voice_cues.h"

#include <QDir>
#include <QRandomGenerator>

VoiceService::VoiceService(QString folder, const AppConfig &config, SoundService &sounds)
    : folder_(std::move(folder)), config_(config), sounds_(sounds) {
    QObject::connect(&player_, &AudioPlayerSlot::finished, &player_, [this] { sayNext(); });
    QObject::connect(&config_, &AppConfig::changed, &player_, [this] {
        if (!config_.settings().voiceEnabled) stop();
    });
}

// Asked anew for each prompt, so a newly chosen voice speaks from the next prompt on, even within
// a queue.
QString VoiceService::pack() const {
    const QString chosen = config_.settings().voicePack;
    return voicePacks().contains(chosen) ? chosen : voicePacks().first();
}

void VoiceService::checkFiles() const {
    int count = 0, total = 0;
    for (const VoiceCue &cue : voiceCues())
        for (const QString &file : promptFiles(pack(), cue)) {
            ++total;
            count += QFile::exists(folder_ + "/" + file);
        }
    qInfo().noquote()
        << QStringLiteral("[VoiceService] pack=%1 已加载 %2/%3 段离线语音").arg(pack()).arg(count).arg(total);
}

void VoiceService::cue(const QStringList &events) {
    stop();
    // Comes before the voice check, so the sound plays even with the voice off; it has its own
    // switch. The list must hold at least one event, as last() needs one.
    if (const VoiceCue *last = findVoiceCue(events.last()); last && !last->sound.isEmpty()) sounds_.play(last->sound);
    if (!config_.settings().voiceEnabled) return;
    waiting_ = events;
    sayNext();
}

void VoiceService::sayNext() {
    if (waiting_.isEmpty()) return;
    const QString event = waiting_.takeFirst();
    const VoiceCue *cue = findVoiceCue(event);
    const QStringList files = cue ? promptFiles(pack(), *cue) : QStringList();
    // Unknown events end up here too. Each call has already taken one event, so the recursion
    // stops when the queue is empty.
    if (files.isEmpty()) return sayNext(); // this voice has no words for it
    const QString path = folder_ + "/" + files[QRandomGenerator::global()->bounded(int(files.size()))];
    if (QFile::exists(path)) {
        player_.play(path);
        return;
    }
    qWarning().noquote() << "[VoiceService] 缺少资源" << event + ":" << path;
    // Nothing was started, so no finished() will come to move the queue on.
    sayNext();
}

void VoiceService::count(int secondsLeft) {
    // Other numbers have no cue and leave the current speech alone.
    if (secondsLeft >= 1 && secondsLeft <= 3) cue({QStringLiteral("countdown%1").arg(secondsLeft)});
}

void VoiceService::stop() {
    waiting_.clear();
    player_.stop();
}

void VoiceService::stopAllAudio() {
    stop();
    sounds_.stop();
}
