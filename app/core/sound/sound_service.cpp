/*
 * Plays a named .wav file from one folder through a single slot, so a new sound replaces the last.
 * The setting is checked at each play(), and switching it off also ends the current sound.
 */
#include "core/sound/sound_service.h"

#include <QDir>

SoundService::SoundService(QString folder, const AppConfig &config) : folder_(std::move(folder)), config_(config) {
    // player_ is the context object, as this class is no QObject.
    QObject::connect(&config_, &AppConfig::changed, &player_, [this] {
        if (!config_.settings().soundEnabled) stop();
    });
}

void SoundService::checkFiles() const {
    const auto count = QDir(folder_).entryList({"*.wav"}, QDir::Files).size();
    qInfo("[SoundService] %d 段离线音效已就绪", int(count));
}

void SoundService::play(const QString &name) {
    if (!config_.settings().soundEnabled) return;
    const QString path = folder_ + "/" + name + ".wav";
    if (QFile::exists(path))
        player_.play(path);
    else
        qWarning().noquote() << "[SoundService] 播放失败" << name + ": 缺少" << path;
}
