/*
 * Opens album pages from Node scripts that play the phones. The first test serves a large album
 * from a local server and judges by the script's exit code. The second lets two booths of one
 * store upload photos with the same number, and checks which photo a code leads to before and
 * after the guest's own one is up.
 */
#include "cloud/tests/thousand_photos.h"
#include "cloud/tests/upload_booth.h"

#include "platform/app_paths/app_paths.h"
#include "testing/wait.h"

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
        // Thumbnails with this in their path answer 404, so the phones also meet missing pictures
        // in an album that otherwise works.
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

// Two booths of a store at one party both count from D0001, and one of them has had no line yet.
TEST(PrintCodes, OpenTheirOwnGuestsPhotoOrNone) {
    MakerServer server;
    useServer(server);
    const QTemporaryDir folders[2];
    UploadBooth one(server, folders[0].path()), other(server, folders[1].path());
    const Event event = one.add("婚礼");
    // The event has to reach the server from the first booth before the second one can get it.
    one.share();
    other.share();
    async::wait(one.machine.heartbeat()); // hears of the other one
    const PhotoGroup guest = one.guest(event), stranger = other.guest(event);
    // With a session the code names one group; without it, as in album, only the number is left to
    // go by.
    const QString album = server.address() + "/a/" + event.id + "?photoNumber=D0001", code = album + "&session=";
    const auto shoot = [](UploadBooth &booth, const PhotoGroup &group) {
        const QByteArray photo = readFile(AppPaths::shipped("assets/ai_styles/none.jpg"));
        async::wait(booth.archive.save(group, {.content = photo, .kind = PhotoKind::Composed}));
        // Each booth shoots once in this test, so one success means that this photo is up.
        EXPECT_TRUE(waitFor([&] { return booth.uploads.count(UploadStatus::Success) == 1; }));
        return "/p/" + group.batch + "/composed/D0001.jpg";
    };
    const auto opened = [](const QStringList &codes) {
        QProcess phone;
        phone.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        phone.start("node", QStringList{QCoreApplication::applicationDirPath() +
                                        "/../../app/cloud/tests/print_codes_on_phone.js"} +
                                codes);
        EXPECT_TRUE(phone.waitForFinished(300'000));
        // One line comes back for each code, in the same order: the path of a photo or "none".
        return QString::fromUtf8(phone.readAll()).split('\n', Qt::SkipEmptyParts);
    };
    const QString strangers = shoot(other, stranger);
    // The guest's own photo isn't up yet. Its code must open nothing rather than the stranger's
    // D0001, while the bare number has only one photo to mean.
    EXPECT_EQ(opened({code + guest.batch, code + stranger.batch, album}), QStringList({"none", strangers, strangers}));
    const QString own = shoot(one, guest);
    // Now two photos are called D0001, so the bare number is ambiguous and opens none.
    EXPECT_EQ(opened({code + guest.batch, code + stranger.batch, album}), QStringList({own, strangers, "none"}));
}
