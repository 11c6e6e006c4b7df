/*
 * Gives the settings page its values straight from the configuration and the voice service,
 * without copies of its own. The setters write through change(), and changed() makes the page read
 * everything again. The timing settings are a model of their own inside this one.
 */
#pragma once

#include "console_screens/flow_timing_model.h"
#include "core/sound/voice_service.h"

// What guests hear and wait for during a session. Each choice is heard at once.
class CaptureSettingsModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(int countdown READ countdown NOTIFY changed)
    Q_PROPERTY(bool sound READ hasSound NOTIFY changed)
    Q_PROPERTY(bool voice READ hasVoice NOTIFY changed)
    Q_PROPERTY(QString voicePack READ voicePack NOTIFY changed)
    Q_PROPERTY(QStringList voicePacks READ voicePacks CONSTANT)
    Q_PROPERTY(FlowTimingModel *timing READ timing CONSTANT)

public:
    CaptureSettingsModel(AppConfig &config, SoundService &sounds, VoiceService &voice, const LocaleService &locale,
                         NoticeService &notices);

    int countdown() const { return int(config_.settings().countdownSeconds); }
    bool hasSound() const { return config_.settings().soundEnabled; }
    bool hasVoice() const { return config_.settings().voiceEnabled; }
    QString voicePack() const { return voice_.pack(); }
    QStringList voicePacks() const;
    // A member of this object, so the pointer stays the same and must not be used after the model
    // is gone.
    FlowTimingModel *timing() { return &timing_; }

    Q_INVOKABLE void chooseCountdown(int seconds);
    Q_INVOKABLE void switchSound(bool on);
    Q_INVOKABLE void switchVoice(bool on);
    Q_INVOKABLE void chooseVoice(const QString &pack);

    // To listen to them.
    Q_INVOKABLE void playCue(const QString &event) { voice_.cue({event}); }
    Q_INVOKABLE void playSound(const QString &name) { sounds_.play(name); }

signals:
    // Comes with every change of the configuration and also after a refused one, so that a switch
    // goes back to what is stored.
    void changed();

private:
    // The default sample is a function that does nothing, as changeNow() calls it unasked and an
    // empty std::function would throw.
    void change(
        std::function<void(Settings &)> edit, std::function<void()> sample = [] {});
    QCoro::Task<> changeNow(std::function<void(Settings &)> edit, std::function<void()> sample);

    AppConfig &config_;
    SoundService &sounds_;
    VoiceService &voice_;
    const LocaleService &locale_;
    NoticeService &notices_;
    FlowTimingModel timing_;
};
