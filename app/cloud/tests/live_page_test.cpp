#include "cloud/live_page.h"
#include "cloud/tests/upload_booth.h"
#include "platform/app_paths/app_paths.h"

#include <QProcess>
#include <QTest>
#include <gtest/gtest.h>

// A guest follows the session on an old phone. See live_on_phone.js for what is seen there.
TEST(LivePage, ShowsEachPhotoWhileTheNextOneIsShot) {
    MakerServer server;
    QTemporaryDir folder;
    qputenv("BOOTH_SERVER", server.address().toUtf8());
    qputenv("BOOTH_STORAGE", server.storage().toUtf8());
    UploadBooth booth(server, folder.path());
    async::wait(booth.config.change([](Settings &settings) { settings.cloudLiveMode = true; }));
    LivePage live(booth.uploads, booth.storage, booth.api, booth.config, booth.events, booth.preferences);
    const Event event = booth.add("婚礼");
    const QByteArray photo = readFile(AppPaths::shipped("assets/ai_styles/none.jpg"));

    const PhotoGroup guest = booth.guest(event);
    live.begin(guest);
    ASSERT_TRUE(QTest::qWaitFor([&] { return live.isPublished(guest.batch); }, 120'000));

    QProcess phone;
    phone.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    phone.start("node", {QCoreApplication::applicationDirPath() + "/../../app/cloud/tests/live_on_phone.js",
                         live.addressOf(guest.batch)});
    const auto hasSeen = [&](const char *what) {
        return QTest::qWaitFor([&] { return phone.canReadLine(); }, 120'000) && phone.readLine().trimmed() == what;
    };
    ASSERT_TRUE(hasSeen("no photo yet"));
    booth.shoot(guest, photo);
    ASSERT_TRUE(hasSeen("one photo"));
    booth.shoot(guest, photo, 2);
    ASSERT_TRUE(hasSeen("two photos"));
    live.end();
    EXPECT_TRUE(QTest::qWaitFor([&] { return phone.state() == QProcess::NotRunning; }, 120'000));
    EXPECT_EQ(phone.exitCode(), 0);
}
