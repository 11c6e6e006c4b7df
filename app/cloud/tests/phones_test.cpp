#include "cloud/album/album_site.h"

#include <QCoreApplication>
#include <QDir>
#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// The photos of 125 sessions, all of them the same picture.
AlbumIndex thousandPhotos(const QString &folder) {
    QImage picture(1200, 1800, QImage::Format_RGB32);
    picture.fill(QColor("#7A4B8C"));
    const QString original = folder + "/picture.jpg";
    picture.save(original);
    AlbumFolder event{folder, QDateTime::currentDateTime(), {"evt-1", "小明 & <小红>"}, {}, {}};
    for (int session = 0; session < 125; ++session) {
        const BatchId batch = batchIdOf(QDateTime({2026, 5, 1}, {12, 0}).addSecs(session * 120));
        for (int index = 1; index <= 8; ++index) {
            const QString photo = folder + "/" + nameWithoutNumber(batch, PhotoKind::Composed, index, {}, ".jpg");
            std::filesystem::create_hard_link(original.toStdString(), photo.toStdString());
            event.photos << FoundPhoto{photo, PhotoKind::Composed};
        }
    }
    return AlbumIndex({event});
}

} // namespace

// See album_on_phones.js for what they do.
TEST(AlbumPages, WorkOnOldAndNewPhones) {
    QTemporaryDir folder;
    AlbumSite site(folder.filePath("thumbnails"));
    site.show({thousandPhotos(folder.path()), {}, {}});
    const HttpServer::Door anyPort{0, true};
    const HttpServer server({anyPort}, [&site](const WebRequest &request) {
        const bool isBroken = request.path.startsWith("/t/") && request.path.contains("_160800_composed_02");
        return isBroken ? WebAnswer{.status = 404} : site.answer(AlbumDoor::Venue, request);
    });

    QProcess phones;
    phones.setProcessChannelMode(QProcess::ForwardedChannels);
    const QString sources = QCoreApplication::applicationDirPath() + "/../../";
    phones.start("node", {sources + "app/cloud/tests/album_on_phones.js",
                          QString("http://127.0.0.1:%1/a/evt-1").arg(server.port(0))});
    EXPECT_TRUE(phones.waitForFinished(300'000));
    EXPECT_EQ(phones.exitCode(), 0);
}
