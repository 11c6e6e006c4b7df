#include "base/wait.h"
#include "cameras/makers/canon_daemon_driver.h"

#include <QCoreApplication>
#include <QImage>
#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(CanonDaemon, ShootsAndRecordsMovies) {
    const QString program = QCoreApplication::applicationDirPath() + "/scripted_canon_daemon";
    CanonDaemonDriver driver({.path = program, .arguments = {"--sdk", program}, .folder = "/"});
    const QString id = "canon_daemon:0";
    EXPECT_EQ(idsOf(async::wait(driver.discover())), QStringList(id));
    auto live = driver.liveViewFrames(id);
    QSignalSpy frames(live.get(), &LiveFrames::frame);
    EXPECT_TRUE(QTest::qWaitFor([&] { return frames.size() > 2; }, 20000));
    EXPECT_EQ(QImage::fromData(async::wait(driver.capture(id, {}))).size(), QSize(3000, 2000));

    EXPECT_EQ(async::wait(driver.audioLevel()), 0.42);
    const auto microphones = async::wait(driver.audioDevices());
    ASSERT_EQ(microphones.size(), 1);
    EXPECT_EQ(microphones[0].name, "模拟麦克风");
    EXPECT_THROW(async::wait(driver.startMovie("7", {}, true)), Problem);
    const MovieOverlay overlay{"/a.png", {1200, 1800}, {10, 20, 600, 400}};
    EXPECT_TRUE(async::wait(driver.startMovie(microphones[0].id, overlay, true)));
    EXPECT_FALSE(async::wait(driver.startMovie(microphones[0].id, overlay, true))); // it records already
    EXPECT_TRUE(async::wait(driver.stopMovie()).startsWith("\xFF\xD8"));

    async::wait(driver.rebuild(id));
    EXPECT_FALSE(async::wait(driver.capture(id, {})).isEmpty());
    live.reset();
    async::finishAll(20s);

    CanonDaemonDriver missing({.path = "/no/such/daemon"});
    EXPECT_THROW(async::wait(missing.connectCamera(id)), CameraError);
    EXPECT_THROW(async::wait(missing.audioLevel()), Problem);
    async::finishAll(20s);
}
