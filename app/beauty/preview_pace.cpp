/*
 * Decides from the outcomes of frames at which size the next are retouched and when none should
 * be. succeeded() adds frames up in a window of at least 5s, and closeWindow() judges and reports
 * it; failed() pauses after three failures in a row. The side is lowered once at most: if that
 * doesn't help, locked_ holds it at 480.
 */
#include "beauty/preview_pace.h"

using namespace std::chrono_literals;

QString PreviewPace::failed(Time now) {
    lastOutcome_ = now;
    if (++failures_ < 3) return {};
    // After the pause it again takes three failures in a row to cause another.
    failures_ = 0;
    pausedUntil_ = now + 10s;
    return "[PreviewBeauty] 连续失败，旁路美颜 10s（显示原图）";
}

QString PreviewPace::succeeded(Time started, Time now, int faces) {
    failures_ = 0;
    // With the last outcome at 10000ms, a success at 11600ms counts as the first after a pause.
    const bool afterPause = !lastOutcome_ || now - *lastOutcome_ > 1500ms;
    if (!lastOutcome_) window_.begin = now;
    lastOutcome_ = now;
    if (afterPause) return {}; // its latency says nothing about the next ones

    const qint64 latency = (now - started).count();
    if (!locked_ && !judging_ && !lowered_) {
        // Latencies of 130, 110 and 130 leave the streak at 1, since the middle one broke it.
        slowStreak_ = latency > 120 ? slowStreak_ + 1 : 0;
        if (slowStreak_ >= 3) {
            lower(latency);
            return QStringLiteral("[PreviewBeauty] 🐢 连续 3 帧 >120ms（最近 %1ms）→ 立即降档 maxSide=360").arg(latency);
        }
    }
    ++window_.frames;
    window_.latency += latency;
    window_.slow += latency > 100;
    window_.faces += faces;
    return now - window_.begin < 5s ? QString() : closeWindow(now);
}

void PreviewPace::lower(qint64 latency) {
    lowered_ = judging_ = true;
    latencyBefore_ = latency;
    slowStreak_ = 0;
}

QString PreviewPace::closeWindow(Time now) {
    const qint64 average = window_.latency / window_.frames;
    QString lines;
    // With fewer than 8 frames nothing is decided, and judging_ waits for a fuller window.
    if (window_.frames >= 8) {
        if (judging_) {
            judging_ = false;
            // Lowering must save a fifth: from 130ms, an average of 104 keeps the smaller size,
            // 105 gives it up.
            if (average * 10 > latencyBefore_ * 8) {
                lowered_ = false;
                locked_ = true;
                lines = QStringLiteral("[PreviewBeauty] ⏫ 降档无收益（%1ms → %2ms）→ 回到 480px 并锁定不再降档\n")
                            .arg(latencyBefore_)
                            .arg(average);
            }
        } else if (!locked_ && !lowered_ && average > 100) {
            lower(average);
            lines = QStringLiteral("[PreviewBeauty] 🐢 窗口均耗时 %1ms（%2 帧）→ 预览降档 maxSide=360\n")
                        .arg(average)
                        .arg(window_.frames);
        }
    }
    lines += QStringLiteral("[PreviewBeauty] 📊 美颜统计: 处理=%1帧 均耗时=%2ms 慢帧=%3 档位=%4px 脸均=%5 窗口=%6ms")
                 .arg(window_.frames)
                 .arg(average)
                 .arg(window_.slow)
                 .arg(side())
                 .arg(double(window_.faces) / window_.frames, 0, 'f', 2)
                 .arg((now - window_.begin).count());
    window_ = {.begin = now};
    return lines;
}
