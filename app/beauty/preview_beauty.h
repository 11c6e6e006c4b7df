#pragma once

#include "beauty/beauty_service.h"
#include "beauty/preview_pace.h"

#include <QElapsedTimer>

// Retouches frames of the live picture, one at a time. Whatever happens, the caller gets a frame or nothing soon and
// shows the unretouched one then: the live picture never stands still for this.
class PreviewBeauty {
public:
    explicit PreviewBeauty(BeautyService &beauty, std::chrono::milliseconds limit = std::chrono::seconds(2));

    // Null when there is nothing to do, the engine is busy, or it failed. `source` names the stream of frames.
    QCoro::Task<QImage> request(QByteArray jpeg, PhotoLook look, QString source);

    // Not worth asking for a while.
    bool isBusy() const { return late_ || pace_.isPaused(now()); }

    const QString &latest() const { return latest_; } // how that frame went, for support

    void stop(); // gives the engine's memory back

private:
    QCoro::Task<QImage> run(QByteArray jpeg, PhotoLook look, QString source);
    PreviewPace::Time now() const { return PreviewPace::Time(clock_.elapsed()); }

    BeautyService &beauty_;
    const std::chrono::milliseconds limit_; // for one frame
    std::unique_ptr<EngineWorker> worker_;
    PreviewPace pace_;
    QElapsedTimer clock_;
    QString latest_;
    bool running_ = false;
    bool late_ = false; // the running request was given up, but the engine is still at it
};
