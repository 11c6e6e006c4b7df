/*
 * Changes what guests hear and how long they wait, and lets the operator hear the result. Each
 * setter passes an edit of the settings, and often a sample, through change() to changeNow(). That
 * one waits for the configuration to save and only then plays the sample, so it sounds under the
 * new settings.
 */
#include "console_screens/capture_settings_model.h"

#include "core/sound/voice_cues.h"

#include <QPointer>

CaptureSettingsModel::CaptureSettingsModel(AppConfig &config, SoundService &sounds, VoiceService &voice,
                                           const LocaleService &locale, NoticeService &notices)
    : config_(config), sounds_(sounds), voice_(voice), locale_(locale), notices_(notices),
      timing_(config, locale, notices) {
    connect(&config_, &AppConfig::changed, this, &CaptureSettingsModel::changed);
}

QStringList CaptureSettingsModel::voicePacks() const { return ::voicePacks(); }

void CaptureSettingsModel::chooseCountdown(int seconds) {
    change([seconds](Settings &settings) { settings.countdownSeconds = seconds; });
}

void CaptureSettingsModel::switchSound(bool on) {
    change([on](Settings &settings) { settings.soundEnabled = on; }, [this] { sounds_.play("shutter"); });
}

void CaptureSettingsModel::switchVoice(bool on) {
    change([on](Settings &settings) { settings.voiceEnabled = on; }, [this] { voice_.cue({"captureReady"}); });
}

void CaptureSettingsModel::chooseVoice(const QString &pack) {
    // Compared with the pack that the voice service names, so choosing it again neither saves nor
    // speaks.
    if (pack == voicePack()) return;
    change([pack](Settings &settings) { settings.voicePack = pack; }, [this] { voice_.cue({"captureReady"}); });
}

// Sounds that are switched off stay silent by themselves.
void CaptureSettingsModel::change(std::function<void(Settings &)> edit, std::function<void()> sample) {
    // A save can go wrong in two ways: a thrown Problem is shown here with its own text, while a
    // plain false gets the general notice in changeNow().
    async::detach(this, changeNow(std::move(edit), std::move(sample)),
                  [this](const Problem &problem) { notices_.problem(problem.text()); });
}

QCoro::Task<> CaptureSettingsModel::changeNow(std::function<void(Settings &)> edit, std::function<void()> sample) {
    const QPointer self = this;
    auto saving = config_.change(edit);
    const bool saved = co_await saving;
    if (!self) co_return;
    emit changed(); // a refused change, too: the page shows what stands
    if (saved)
        sample();
    else
        notices_.show(locale_.text("flow_save_failed"), NoticeService::Problem, std::chrono::seconds(4));
}
