#pragma once

#include "cameras/core/camera_driver.h"

#include <QPointer>

// Everybody who listens to the one live view of a driver. A listener may leave while it is told something.
class LiveListeners : public QObject {
    Q_OBJECT

public:
    std::unique_ptr<LiveFrames> add() {
        auto frames = std::make_unique<LiveFrames>();
        connect(frames.get(), &QObject::destroyed, this, [this] {
            const auto gone = std::erase_if(all_, [](const auto &listener) { return !listener; });
            if (gone > 0 && all_.empty()) emit lastLeft();
        });
        all_.emplace_back(frames.get());
        return frames;
    }
    bool isEmpty() const { return all_.empty(); }

    void tellFrame(const QByteArray &jpeg) {
        const auto listeners = all_;
        for (const auto &listener : listeners)
            if (listener) emit listener->frame(jpeg);
    }

    // After each of these they listen no more.
    void fail(const Problem &problem) {
        dismiss([&](LiveFrames &listener) { emit listener.failed(problem); });
    }
    void end() {
        dismiss([](LiveFrames &listener) { emit listener.ended(); });
    }
    void takeOver() {
        dismiss([](LiveFrames &listener) { emit listener.takenOver(); });
    }

signals:
    void lastLeft(); // by itself

private:
    template <class Tell>
    void dismiss(Tell tell) {
        for (const auto &listener : std::exchange(all_, {}))
            if (listener) tell(*listener);
    }

    std::vector<QPointer<LiveFrames>> all_;
};
