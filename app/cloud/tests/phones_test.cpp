#include "cloud/tests/thousand_photos.h"

#include "platform/app_paths/app_paths.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// See album_on_phones.js for what they do.
TEST(AlbumPages, WorkOnOldAndNewPhones) {
    QTemporaryDir folder;
    AlbumSite site(folder.filePath("thumbnails"));
    site.show({thousandPhotos(folder.path(), AppPaths::shipped("assets/ai_styles/none.jpg")), {}, {}});
    const HttpServer::Door anyPort{0, true};
    const HttpServer server({anyPort}, [&site](const WebRequest &request) {
        const bool isBroken = request.path.startsWith("/t/") && request.path.contains("_160800_composed_02");
        return isBroken ? WebAnswer{.status = 404} : site.answer(AlbumDoor::Internet, request);
    });

    QProcess phones;
    phones.setProcessChannelMode(QProcess::ForwardedChannels);
    const QString sources = QCoreApplication::applicationDirPath() + "/../../";
    phones.start("node", {sources + "app/cloud/tests/album_on_phones.js",
                          QString("http://127.0.0.1:%1/a/evt-1").arg(server.port(0))});
    EXPECT_TRUE(phones.waitForFinished(300'000));
    EXPECT_EQ(phones.exitCode(), 0);
}
