/*
 * Feeds PreviewPace invented times, so nothing here really waits: slow frames move its side
 * between 480 and 360, and repeated failures pause it.
 */
#include "beauty/preview_pace.h"

#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Live frames that take a given time each, back to back.
struct Frames {
    PreviewPace pace;
    PreviewPace::Time now = 10s;

    // `now` carries over from run to run. The last frame may overshoot: 130ms frames over 600ms
    // make five and end at 650ms.
    void run(PreviewPace::Time each, PreviewPace::Time duration) {
        for (const auto end = now + duration; now < end;) {
            const auto started = now;
            now += each;
            pace.succeeded(started, now, 1);
        }
    }
};

} // namespace

TEST(PreviewPace, WorksSmallerWhereThatHelps) {
    Frames frames;
    frames.run(60ms, 10s);
    EXPECT_EQ(frames.pace.side(), 480);
    frames.run(130ms, 600ms);
    EXPECT_EQ(frames.pace.side(), 360);
    frames.run(90ms, 20s);
    EXPECT_EQ(frames.pace.side(), 360);
}

TEST(PreviewPace, GoesBackForGoodWhereItDoesNot) {
    Frames frames;
    frames.run(130ms, 600ms);
    EXPECT_EQ(frames.pace.side(), 360);
    // 125ms is hardly better than the 130ms at full size, so the smaller side isn't worth keeping.
    frames.run(125ms, 12s);
    EXPECT_EQ(frames.pace.side(), 480);
    frames.run(300ms, 20s);
    EXPECT_EQ(frames.pace.side(), 480);
}

TEST(PreviewPace, RestsAfterThreeFailures) {
    PreviewPace pace;
    pace.failed(1s);
    pace.failed(2s);
    // A success starts the count anew, so the two failures before it don't add to those after it.
    // The third in a row, at 6s, pauses until 16s.
    pace.succeeded(2s, 3s, 0);
    pace.failed(4s);
    pace.failed(5s);
    EXPECT_FALSE(pace.isPaused(5s));
    pace.failed(6s);
    EXPECT_TRUE(pace.isPaused(15s));
    EXPECT_FALSE(pace.isPaused(16s));
}
