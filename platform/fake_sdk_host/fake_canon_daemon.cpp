/*
 * Answers the commands of a camera daemon with JSON objects, and with an exception where the order
 * of calls is wrong. Configuring comes before a capture, resuming the preview before a frame, and
 * starting a movie before stopping it. Three flags remember this, and the pictures come from the
 * camera that is handed in.
 */
#include "platform/fake_sdk_host/fake_canon_daemon.h"

#include <QDir>
#include <QFile>
#include <stdexcept>

static QJsonObject picture(const QByteArray &jpeg) { return {{"jpeg", QString::fromLatin1(jpeg.toBase64())}}; }

QJsonObject FakeCanonDaemon::obey(const QString &command, const QJsonObject &request) {
    if (command == "ready" || command == "cancel_prefocus") return {};
    if (command == "configure") {
        const int target = request["saveTo"].toInt();
        if (target != 2 && target != 3) throw std::runtime_error("no such target");
        isConfigured_ = true;
        return {};
    }
    if (command == "resume_preview") {
        showsLive_ = true;
        return {};
    }
    // A known command at the wrong time fails its condition here and falls through to the refusal
    // at the end.
    if (command == "frame" && showsLive_) return picture(camera_.liveFrame());
    if (command == "capture" && isConfigured_) return picture(camera_.shoot());
    if (command == "movie_start") return startMovie(request);
    if (command == "movie_stop" && isRecording_) return stopMovie();
    if (command == "movie_audio_status") return {{"level", 42}};
    if (command == "movie_audio_devices")
        return {{"devices", QJsonArray{QJsonObject{{"id", 0}, {"name", "模拟麦克风"}}}}};
    throw std::runtime_error("not now");
}

// Here "ok" is 0 when the recording starts and 1 when it doesn't, and a failure is an answer, not
// an exception. Sound is accepted only from device 0, the one that is listed.
QJsonObject FakeCanonDaemon::startMovie(const QJsonObject &request) {
    if (request["recordAudio"].toBool() && request["audioDevice"].toInt() != 0) return {{"ok", 1}, {"audioReady", 0}};
    if (isRecording_) return {{"ok", 1}, {"rc1", 129}, {"rc2", 0}, {"prop", 1}, {"session", 1}};
    isRecording_ = true;
    return {{"ok", 0}, {"audioReady", 1}};
}

// A second of motion JPEG.
QJsonObject FakeCanonDaemon::stopMovie() {
    // Cleared first, so the recording is over even if the file can't be opened.
    isRecording_ = false;
    QFile movie(QDir::temp().filePath("scripted_movie.mjpeg"));
    if (!movie.open(QIODevice::WriteOnly)) throw std::runtime_error("the disk is full");
    for (int frame = 0; frame < 25; ++frame)
        movie.write(camera_.liveFrame());
    return {{"path", movie.fileName()}};
}
