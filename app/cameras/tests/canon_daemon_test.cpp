/*
 * Runs the Canon daemon driver against a scripted daemon, a separate program beside the test
 * binary. The first test talks to the driver directly: live view, photo, sound level and movie,
 * then a rebuild and a daemon that doesn't exist. The second goes through the whole chain from
 * VideoRecorderClient over the live cameras, hub and service down to the driver. A movie has to be
 * stopped or cancelled before the next one can start.
 */
#include "base/wait.h"
#include "cameras/makers/canon_daemon_driver.h"
#include "cameras/video_recorder_client.h"
#include "testing/wait.h"

#include <QCoreApplication>
#include <QImage>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(CanonDaemon, ShootsAndRecordsMovies) {
    const QString program = QCoreApplication::applicationDirPath() + "/scripted_canon_daemon";
    CanonDaemonDriver driver({.path = program, .arguments = {"--sdk", program}, .folder = "/"});
    const QString id = "canon_daemon:0";
    EXPECT_EQ(idsOf(async::wait(driver.discover())), QStringList(id));
    auto live = driver.liveViewFrames(id);
    QSignalSpy frames(live.get(), &LiveFrames::frame);
    EXPECT_TRUE(waitFor([&] { return frames.size() > 2; }));
    EXPECT_EQ(QImage::fromData(async::wait(driver.capture(id, {}))).size(), QSize(3000, 2000));

    EXPECT_EQ(async::wait(driver.soundLevel()), 0.42);
    const auto microphones = async::wait(driver.microphones());
    ASSERT_EQ(microphones.size(), 1);
    EXPECT_EQ(microphones[0].name, "模拟麦克风");
    // A microphone the daemon doesn't have must fail the start rather than record without sound,
    // and it must leave nothing running, or the next start would return false.
    EXPECT_THROW(async::wait(driver.startMovie({.microphone = "7"})), Problem);
    const MovieWish wish{.microphone = microphones[0].id, .overlay = {{"/a.png", {1200, 1800}, {10, 20, 600, 400}}}};
    EXPECT_TRUE(async::wait(driver.startMovie(wish)));
    EXPECT_FALSE(async::wait(driver.startMovie(wish))); // it records already
    // FF D8 are the bytes a JPEG begins with. The scripted movie starts with them, which is enough
    // to tell that its bytes came through.
    EXPECT_TRUE(async::wait(driver.stopMovie()).startsWith("\xFF\xD8"));

    // Rebuilds the connection while the live view is still held; a photo has to work right after
    // it.
    async::wait(driver.rebuild(id));
    EXPECT_FALSE(async::wait(driver.capture(id, {})).isEmpty());
    // The live view goes before the wait, so that its stream isn't among the work that has to end.
    live.reset();
    async::finishAll(20s);

    // The constructor accepts a path that leads nowhere. The failure shows at the first use, as an
    // exception and not as an endless wait.
    CanonDaemonDriver missing({.path = "/no/such/daemon"});
    EXPECT_THROW(async::wait(missing.connectCamera(id)), CameraError);
    EXPECT_THROW(async::wait(missing.soundLevel()), Problem);
    async::finishAll(20s);
}

TEST(CanonDaemon, RecordsTheGuestsVideoInPlaceOfThisMachine) {
    const QString program = QCoreApplication::applicationDirPath() + "/scripted_canon_daemon";
    CanonDaemonDriver driver({.path = program, .arguments = {"--sdk", program}, .folder = "/"});
    const QTemporaryDir folder;
    CameraDriverRegistry registry;
    registry.add(driver);
    // From here on the objects are built on those above them, so the order of these declarations
    // is also what keeps them valid while they are destroyed in reverse.
    CameraService service(registry, folder.path());
    HostLease leases;
    QueuedFileWriter writer;
    CameraConfigStore config(folder.filePath("camera.cfg"), writer);
    CameraHub hub(service, leases, config);
    PreferencesStore preferences(folder.filePath("preferences.db"));
    PreviewDisplaySettings display(preferences);
    BrightPreviewStore bright(preferences);
    LiveCameras live(hub, display, bright);
    // The test puts no handler on this channel, so the answers below have to come from the
    // camera's daemon.
    MethodChannel nobody("booth/video/method");
    VideoRecorderClient recorder(nobody, live);

    const QString id = "canon_daemon:0";
    const auto microphones = async::wait(recorder.microphones(id));
    ASSERT_EQ(microphones.size(), 1);
    QImage overlay(300, 400, QImage::Format_ARGB32);
    overlay.fill(Qt::transparent);
    const VideoRecorderClient::Wish wish{
        .microphone = microphones[0].id, .overlay = overlay, .slot = QRect(0, 0, 300, 300)};
    async::wait(recorder.start(id, wish));
    // The driver answers false to a second start, but the recorder turns it into an exception.
    EXPECT_THROW(async::wait(recorder.start(id, wish)), Problem);
    EXPECT_EQ(async::wait(recorder.soundLevel()), 0.42);
    const RecordedVideo video = async::wait(recorder.stop());
    EXPECT_TRUE(video.bytes.startsWith("\xFF\xD8"));
    EXPECT_TRUE(video.hasSound);

    // A cancelled recording must free the camera completely: if anything were left running, the
    // next start would throw like the second one above.
    async::wait(recorder.start(id, wish));
    async::wait(recorder.cancel());
    async::wait(recorder.start(id, wish)); // the next guest
    async::wait(recorder.cancel());
    async::finishAll(20s);
}
