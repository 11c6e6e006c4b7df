/*
 * Checks on a QWindow and a temporary folder that hasty toggles are dropped, that a minimum size
 * stays within the screen and that the trace file stays small. Dropped toggles are counted by the
 * words they leave in the trace file.
 */
#include "core/window_service.h"

#include "base/files.h"
#include "base/wait.h"

#include <QScreen>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

namespace {

struct WindowServiceTest : testing::Test {
    QTemporaryDir home;
    QWindow window;
    WindowControl control{window};
    WindowTrace trace{home.path()};
    QString traceFile = home.filePath("com.example/snapkiosk_app/logs/window_trace.log");

    int traced(const char *text) const { return readFile(traceFile).count(text); }
};

} // namespace

TEST_F(WindowServiceTest, ANervousFingerTogglesOnce) {
    WindowService service{control, trace, std::chrono::hours(1)};
    async::wait(service.prepare());
    EXPECT_TRUE(service.isFullScreenOrMaximized());
    // The first key starts leaving the kiosk form and is still in its 80 ms pause when the second
    // arrives, so that one is dropped as busy.
    QTest::keyClick(&window, Qt::Key_F11);
    QTest::keyClick(&window, Qt::Key_F11);
    ASSERT_TRUE(async::finishAll(std::chrono::seconds(5)));
    async::wait(service.toggleKiosk());
    EXPECT_FALSE(service.isFullScreenOrMaximized());
    EXPECT_FALSE(window.flags() & Qt::FramelessWindowHint);
    EXPECT_EQ(traced("busy-drop"), 1);
    EXPECT_EQ(traced("cooldown-drop"), 1);

    // A new service has no earlier toggle to count a cooldown from, so it may toggle at once.
    WindowService later{control, trace};
    async::wait(later.toggleKiosk());
    EXPECT_TRUE(later.isFullScreenOrMaximized());
    EXPECT_TRUE(window.flags() & Qt::FramelessWindowHint);
}

TEST_F(WindowServiceTest, TheWindowFitsOnASmallScreen) {
    const QSize screen = window.screen()->availableSize();
    control.setMinimumSize(screen + QSize(50, -50));
    // Width and height are limited apart: the width, 50 too wide, is cut to the screen's, the
    // height stays 50 below it.
    EXPECT_EQ(window.minimumSize(), screen - QSize(0, 50));
}

TEST_F(WindowServiceTest, TheTraceNeverGrowsLarge) {
    trace.write("one");
    replaceFile(traceFile, QByteArray(600 * 1024, 'x'));
    trace.write("two");
    EXPECT_LT(readFile(traceFile).size(), 100);
}
