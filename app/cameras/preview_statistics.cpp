/*
 * Turns the counters of a preview window into a line for the log, and chooses the decode width
 * from the shown width and the measured decode times. The policy keeps two widths, the shown one
 * and a lowered one, and the smaller counts. adapt() moves the lowered one after a run of slow or
 * fast windows, while next() briefly holds back a sudden growth and so must be called once per
 * decoded frame.
 */
#include "cameras/preview_statistics.h"

#include <algorithm>

void PreviewStatistics::startWindow(qint64 now) {
    // The copy has to come first, since the reset wipes all fields. What spans windows is then put
    // back.
    const PreviewStatistics old = *this;
    *this = {};
    windowStart = now;
    total = old.total;
    lastArrival = old.lastArrival;
    lastSubmit = old.lastSubmit;
}

static QString text(QSize size) {
    return QString("%1x%2").arg(std::max(0, size.width())).arg(std::max(0, size.height()));
}

QString PreviewStatistics::line(qint64 now, const Sizes &sizes, qint64 retouchMs) const {
    const qint64 window = now - windowStart;
    const auto perSecond = [window](int count) {
        return QString::number(window < 1 ? 0 : count * 1000.0 / window, 'f', 1);
    };
    const auto since = [now](std::optional<qint64> moment) { return moment ? now - *moment : -1; };
    // Here %3 stands twice on purpose of the format: one arg() fills both places with the source
    // size, and the shown size goes to %4.
    return QString(
               "[DriverPreview] 📊 预览统计: 到达=%1帧 解码完成=%2帧 提交=%3帧 丢弃=%4 (解忙=%5 节流=%6) 挂起跳过=%7 ")
               .arg(arrived)
               .arg(decoded)
               .arg(submitted)
               .arg(droppedBusy + droppedThrottled)
               .arg(droppedBusy)
               .arg(droppedThrottled)
               .arg(skippedSuspended) +
           QString("均解码=%1ms decodeW=%2 相机源=%3 解码输入=%3 实际解码=%4 窗口=%5ms 源=%6fps 解码=%7fps ")
               .arg(averageDecodeMs())
               .arg(sizes.decodeWidth)
               .arg(text(sizes.source), text(sizes.shown))
               .arg(window)
               .arg(perSecond(arrived), perSecond(decoded)) +
           QString("输入空闲=%1ms 提交帧龄=%2ms 美颜往返=%3ms 慢美颜让出=0ms")
               .arg(since(lastArrival))
               .arg(since(lastSubmit))
               .arg(retouchMs);
}

void DecodeWidthPolicy::setShownWidth(int width) {
    if (width <= 0) return;
    // From 640 to 1280 is a jump of more than 400, so the next 20 frames stay at 640. From 1280 to
    // 1600 it is only 320, and the new width counts at once.
    if (shown_ >= 320 && width > shown_ + 400) {
        held_ = shown_;
        heldFrames_ = 20;
    }
    shown_ = width;
}

void DecodeWidthPolicy::reset() {
    // A lowered width stays, and so do the runs of slow and fast windows.
    shown_ = 1280;
    heldFrames_ = 0;
}

int DecodeWidthPolicy::width() const { return lowered_ > 0 && lowered_ < shown_ ? lowered_ : shown_; }

int DecodeWidthPolicy::next() {
    if (heldFrames_ <= 0) return width();
    --heldFrames_;
    // The view may have shrunk or the width been lowered since, so the held width is only an upper
    // bound.
    return std::min(width(), held_);
}

QString DecodeWidthPolicy::adapt(qint64 averageDecodeMs, int decodes) {
    const bool isSlow = decodes >= 1 && averageDecodeMs >= 81;
    const bool isFast = decodes >= 20 && averageDecodeMs <= 24;
    // A window that is neither slow nor fast ends both runs, as does one without decodes.
    slow_ = isSlow ? slow_ + 1 : 0;
    fast_ = isFast ? fast_ + 1 : 0;
    const int current = width();
    if (slow_ >= 2 && current > 960) {
        // 1920 becomes 1344, and after two more slow windows 960, since 940 is below the floor.
        // The check for more than 960 also keeps the clamp's bounds in order.
        lowered_ = std::clamp(current * 7 / 10, 960, current);
        slow_ = 0;
        return QString("[DriverPreview] ⬇️ 解码连续慢（均%1ms×2窗口）→ 自适应降档 "
                       "%2→%3（低清防冻结，恢复后自动回档）")
            .arg(averageDecodeMs)
            .arg(shown_)
            .arg(width());
    }
    if (fast_ >= 4 && lowered_ > 0) {
        // Goes back to the full shown width in one step, not by the steps it came down.
        lowered_ = fast_ = 0;
        return QString("[DriverPreview] ⬆️ 解码连续快（均%1ms×4窗口）→ 恢复解码档位 %2")
            .arg(averageDecodeMs)
            .arg(shown_);
    }
    return {};
}
