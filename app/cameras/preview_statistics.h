#pragma once

#include <QSize>
#include <QString>
#include <optional>

// What happened to a camera's live frames in the last seconds. Times are milliseconds of one steady clock.
struct PreviewStatistics {
    int arrived = 0, decoded = 0, droppedBusy = 0, droppedThrottled = 0, skippedSuspended = 0, submitted = 0;
    qint64 decodeMs = 0;
    int decodes = 0;
    qint64 windowStart = 0;
    qint64 total = 0;                              // frames since the last fresh start
    std::optional<qint64> lastArrival, lastSubmit; // of the submitted frame's arrival

    qint64 averageDecodeMs() const { return decodes < 1 ? 0 : decodeMs / decodes; }
    bool isWindowOver(qint64 now) const { return now - windowStart >= 5000; }
    void startWindow(qint64 now);

    struct Sizes {
        int decodeWidth = 0;
        QSize source, shown;
    };
    QString line(qint64 now, const Sizes &sizes, qint64 retouchMs) const;
};

// How wide live frames are decoded: as wide as they are shown, and less when this machine can't keep up.
class DecodeWidthPolicy {
public:
    void setShownWidth(int width); // in pixels of the screen
    void reset();                  // for a new viewer
    int width() const;             // at present

    // The width for one frame. A view that grows gets its larger pictures a moment later, since it may still grow.
    int next();

    // Once for each window. Returns a line for the log when something changed.
    QString adapt(qint64 averageDecodeMs, int decodes);

private:
    int shown_ = 1280;
    int lowered_ = 0; // 0: not
    int slow_ = 0, fast_ = 0;
    int held_ = 0, heldFrames_ = 0;
};
