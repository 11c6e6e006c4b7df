/*
 * Checks the addresses that phones are sent to and the QR pictures that carry them. Two tests
 * cover which base addresses are accepted and when links exist; the last writes a picture and
 * reads it back with the command line tools convert and zbarimg, which have to be installed.
 */
#include "base/wait.h"
#include "cloud/codes/qr_export.h"
#include "cloud/core/album_links.h"

#include <QImage>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(AlbumLinks, LeadOnlyWherePhonesCanGo) {
    // Base on the left, expected origin on the right; empty means refused. The first loses its
    // spaces and its path /store, and keeps scheme, host and port.
    const QMap<QString, QString> origins{
        {" https://photos.example:8443/store ", "https://photos.example:8443"},
        {"http://192.0.2.10:8080", "https://snapkiosk.example"},
        {"http://www.snapkiosk.example/", "https://snapkiosk.example"},
        {"http://127.0.0.1", ""},
        {"http://photos.localhost", ""},
        {"http://[::1]:80", ""},
        {"http://[::ffff:127.0.0.1]", ""},
        {"https://photos.example/?store=1", ""},
        {"https://somebody@photos.example", ""},
        {"ftp://photos.example", ""},
        {"photos.example", ""},
        {"", ""},
    };
    for (const auto &[base, origin] : origins.asKeyValueRange())
        EXPECT_EQ(publicOrigin(base).toString(), origin) << base.toStdString();
}

TEST(AlbumLinks, AreThereWhileTheBoothShares) {
    QTemporaryDir folder;
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    AppConfig config(preferences);
    HttpClient http;
    VendorApi api(http, config);
    const AlbumLinks links(api, config);
    async::wait(config.change([](Settings &settings) {
        settings.vendorCloudEnabled = true;
        settings.vendorStoreId = "store";
        settings.vendorPublicBase = "https://photos.example/api";
    }));
    // The settings alone don't suffice: until a machine is set there is no link.
    EXPECT_TRUE(links.ofEvent("ev_01").isEmpty());
    api.setMachine({.id = "booth", .base = api.base(), .token = Secret("token")});
    // The slash in the id becomes %2F, so the id stays a single part of the path.
    EXPECT_EQ(links.ofEvent("李 & 王/1").toEncoded(), "https://photos.example/a/%E6%9D%8E%20%26%20%E7%8E%8B%2F1");
    EXPECT_EQ(links.ofSession("20270101_101010").toEncoded(), "https://photos.example/e/20270101_101010");
    EXPECT_TRUE(links.ofEvent("").isEmpty());
}

// A table card may be dark around the code.
TEST(QrExport, SavesACodeThatPhonesReadOnAnyCard) {
    QTemporaryDir home;
    QDir(home.path()).mkdir("Downloads");
    const QByteArray before = qgetenv("HOME");
    qputenv("HOME", home.path().toUtf8());
    const QString address = "https://photos.example/a/%E6%9D%8E?photoNumber=D0007";
    const QString path = async::wait(saveQrPng(" 晴岚映像_活动二维码_李/王: 婚礼 ", address));
    qputenv("HOME", before);
    EXPECT_EQ(path, home.filePath("Downloads/晴岚映像_活动二维码_李_王_ 婚礼.png"));
    EXPECT_EQ(QImage(path).size(), QSize(1024, 1024));
    QProcess reader;
    const QString card = home.filePath("card.png");
    // The black border gives the code no light surroundings, so the picture itself has to bring
    // the quiet margin that readers need.
    QProcess::execute("convert", {path, "-bordercolor", "black", "-border", "200", card});
    reader.start("zbarimg", {"--quiet", "--raw", card});
    reader.waitForFinished();
    EXPECT_EQ(QString(reader.readAll()).trimmed(), address);
    // A QR code holds at most 2953 bytes, so 3000 letters can't fit.
    EXPECT_THROW(async::wait(saveQrPng("long", QString(3000, 'x'))), Problem);
}
