#pragma once

#include <QString>
#include <chrono>
#include <optional>

// How live frames are retouched so that the picture never waits: at which size, and when not at all. It only counts;
// times come from the caller.
class PreviewPace {
public:
    using Time = std::chrono::milliseconds; // since any fixed moment

    int side() const { return lowered_ ? 360 : 480; }
    bool isPaused(Time now) const { return now < pausedUntil_; }
    bool isLocked() const { return locked_; }

    // What the log should say, or nothing.
    QString succeeded(Time started, Time now, int faces);
    QString failed(Time now);
    void timedOut(Time now) { pausedUntil_ = now + std::chrono::seconds(10); }

private:
    struct Window {
        Time begin{};
        int frames = 0, slow = 0, faces = 0;
        qint64 latency = 0;
    };
    void lower(qint64 latency);
    QString closeWindow(Time now);

    bool lowered_ = false;
    bool judging_ = false; // the next full window shows whether lowering helped
    bool locked_ = false;  // it didn't: the engine's cost doesn't depend on the size
    qint64 latencyBefore_ = 0;
    int slowStreak_ = 0;
    int failures_ = 0;
    std::optional<Time> lastOutcome_;
    Time pausedUntil_{};
    Window window_;
};
