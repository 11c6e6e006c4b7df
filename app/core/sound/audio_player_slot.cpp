/*
 * Runs paplay as a child process and kills it to stop or replace a file. A killed process is not
 * gone at once, so play() leaves the path in next_ and onEnded() starts it when the old process
 * has ended. A file that was stopped or replaced emits no finished().
 */
#include "core/sound/audio_player_slot.h"

#include <QDebug>

AudioPlayerSlot::AudioPlayerSlot() {
    player_.setProgram("paplay");
    player_.setStandardOutputFile(QProcess::nullDevice());
    connect(&player_, &QProcess::finished, this, [this](int code) {
        const QString said = QString::fromUtf8(player_.readAllStandardError()).simplified();
        onEnded(code ? QStringLiteral("播放进程退出 code=%1 %2").arg(code).arg(said) : QString());
    });
    // A program that fails to start never emits QProcess::finished, so that case is passed on
    // here. A crash does emit it and would otherwise count twice.
    connect(&player_, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart) onEnded(player_.errorString());
    });
}

AudioPlayerSlot::~AudioPlayerSlot() {
    // Must come before the kill, so that its end doesn't call onEnded() during destruction.
    player_.disconnect(this);
    player_.kill();
    player_.waitForFinished(1000);
}

void AudioPlayerSlot::play(const QString &path) {
    stop();
    next_ = path;
    if (!stopping_) start();
}

void AudioPlayerSlot::stop() {
    next_.reset();
    if (player_.state() == QProcess::NotRunning) return;
    stopping_ = true;
    player_.kill();
}

void AudioPlayerSlot::start() {
    player_.setArguments({*std::exchange(next_, {})});
    player_.start(QProcess::ReadOnly);
}

void AudioPlayerSlot::onEnded(const QString &problem) {
    if (std::exchange(stopping_, false)) {
        if (next_) start();
        return;
    }
    if (problem.isEmpty())
        isSilent_ = false;
    else if (!std::exchange(isSilent_, true))
        qWarning().noquote() << "[Audio] 没有声音输出，继续静音运行:" << problem;
    emit finished();
}
