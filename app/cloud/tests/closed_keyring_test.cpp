/*
 * Checks that a booth started with a closed keyring still prints working QR codes. A first booth
 * leaves an event and the settings in a folder and ends; a second one starts there with the
 * keyring closed, composes a print, reads its codes back with zbarimg and keeps the upload
 * waiting. Only after the keyring is opened does the photo go up, and the codes already on paper
 * must then lead to it.
 */
#include "cloud/core/album_links.h"
#include "cloud/tests/upload_booth.h"
#include "templates/print_composer.h"
#include "testing/keyring.h"
#include "testing/wait.h"

#include <QImage>
#include <QProcess>

namespace {

QByteArray photo() {
    QImage image(600, 400, QImage::Format_RGB32);
    image.fill(Qt::darkCyan);
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    image.save(&file, "JPG");
    return file.data();
}

Template withBothCodes() {
    Template design;
    design.id = "tpl-codes";
    design.dpi = 150;
    design.elements = {
        {.id = "photo", .y = 0.25, .w = 1, .h = 0.5},
        {.id = "event", .type = ElementType::Qr, .x = 0.25, .y = 0.75, .w = 0.4, .h = 0.4},
        {.id = "print", .type = ElementType::Qr, .x = 0.75, .y = 0.75, .w = 0.4, .h = 0.4},
    };
    // The other code keeps the default content, so the print carries two different kinds.
    design.elements[1].qrContent = QrContent::Event;
    return design;
}

// What phones read on a print.
QStringList codesOn(const QString &print) {
    // zbarimg writes one line for each code it finds, so the length of the list is the number of
    // readable codes.
    QProcess reader;
    reader.start("zbarimg", {"--quiet", "--raw", "-S*.enable=0", "-Sqrcode.enable=1", print});
    reader.waitForFinished(60'000);
    return QString(reader.readAll()).split('\n', Qt::SkipEmptyParts);
}

} // namespace

// As after each restart of a computer that logs in by itself.
TEST(ClosedKeyring, StopsNoPrint) {
    if (!qEnvironmentVariableIsSet("KEYRING")) GTEST_SKIP() << "testing/with-keyring runs it";
    MakerServer server;
    // useServer changes the bus address as well; without putting it back, the test would not reach
    // the keyring it closes and opens.
    const QByteArray bus = qgetenv("DBUS_SESSION_BUS_ADDRESS");
    useServer(server);
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus);
    const QTemporaryDir folder;
    {
        // The scope ends this booth before the keyring is closed, so the next one knows only what
        // is in the folder.
        UploadBooth booth(server, folder.path());
        booth.add("婚礼");
        async::wait(
            booth.config.change([](Settings &settings) { settings.vendorPublicBase = "https://photos.example"; }));
    }
    ASSERT_TRUE(keyring::close());

    UploadBooth booth(server, folder.path(), {}, {});
    // The heartbeat has to come to an end although the keyring gives nothing.
    async::wait(booth.machine.heartbeat());
    EXPECT_TRUE(booth.machine.waitsForKeyring());
    EXPECT_FALSE(booth.api.isCloudReady());
    const AlbumLinks links(booth.api, booth.config);
    TemplateService templates(booth.preferences, booth.folder + "/templates");
    FontCatalog fonts;
    TemplateCompose compose(templates, fonts, [](const Template &) { return 0; });
    PrintComposer composer(compose, {}, [&links](const QString &event) { return links.ofEventOnPaper(event); });

    const Event event = booth.events.events().first();
    const PhotoGroup guest = booth.guest(event);
    const PhotoPlace place{guest.folder, event.id, guest.batch};
    // The number is assigned before composing, because it becomes part of the address in the code.
    const PrintOptions options{.eventId = event.id,
                               .batch = guest.batch,
                               .givenNumber = async::wait(booth.numbering.assign(place)).compositeNumber(event.id)};
    const QByteArray print = async::wait(composer.composeWithCodes(withBothCodes(), {photo()}, options));
    const QString path = async::wait(booth.archive.save(guest, {.content = print, .kind = PhotoKind::Composed})).path;
    const QStringList codes = codesOn(path);
    ASSERT_EQ(codes.size(), 2);
    EXPECT_EQ(booth.uploads.count(UploadStatus::Pending), 1);

    // The order counts: the heartbeat makes use of the open keyring, and only then is the waiting
    // upload woken.
    ASSERT_TRUE(keyring::open());
    async::wait(booth.machine.heartbeat());
    EXPECT_FALSE(booth.machine.waitsForKeyring());
    booth.uploads.wake();
    ASSERT_TRUE(waitFor([&] { return booth.uploads.count(UploadStatus::Success) == 1; }));
    for (const QString &code : codes) {
        ASSERT_TRUE(code.startsWith("https://photos.example/a/")) << code.toStdString();
        const HttpRequest request{.address = QUrl(server.address() + code.mid(22))};
        EXPECT_TRUE(
            async::wait(booth.http.send(request)).body.contains(publishedName(QFileInfo(path).fileName()).toUtf8()));
    }
    // One of the codes leads to this very photo, by its number and session.
    EXPECT_TRUE(codes.join(' ').contains("photoNumber=" + options.givenNumber->number + "&session=" + guest.batch));
}
