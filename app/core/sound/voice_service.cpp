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

// A voice that isn't installed speaks as the usual one.
QString VoiceService::pathOf(const QString &prompt) const {
    QString pack = config_.settings().voicePack;
    if (!QDir(folder_).entryList(QDir::Dirs | QDir::NoDotAndDotDot).contains(pack)) pack = "natural";
    return QStringLiteral("%1/%2/%2_%3.wav").arg(folder_, pack, prompt);
}

void VoiceService::checkFiles() const {
    int count = 0, total = 0;
    for (const VoiceCue &cue : voiceCues())
        for (const QString &prompt : cue.prompts) {
            ++total;
            count += QFile::exists(pathOf(prompt));
        }
    qInfo("[VoiceService] 已加载 %d/%d 段离线语音", count, total);
}

void VoiceService::cue(const QStringList &events) {
    stop();
    if (const VoiceCue *last = findVoiceCue(events.last()); last && !last->sound.isEmpty()) sounds_.play(last->sound);
    if (!config_.settings().voiceEnabled) return;
    waiting_ = events;
    sayNext();
}

void VoiceService::sayNext() {
    if (waiting_.isEmpty()) return;
    const QString event = waiting_.takeFirst();
    const VoiceCue *cue = findVoiceCue(event);
    const QString path =
        cue ? pathOf(cue->prompts[QRandomGenerator::global()->bounded(int(cue->prompts.size()))]) : QString();
    if (QFile::exists(path)) {
        player_.play(path);
        return;
    }
    qWarning().noquote() << "[VoiceService] 缺少资源" << event + ":" << path;
    sayNext();
}

void VoiceService::count(int secondsLeft) {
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
